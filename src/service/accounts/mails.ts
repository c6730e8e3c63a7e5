import { appName } from "@model/product/build";
import type { Mail } from "@service/outside/mail";
import type { Service } from "@service/start";

export const confirmationMail = (service: Service, to: string, phrase: string): Mail => ({
  to,
  subject: `Confirm your email address for ${appName}`,
  text: `Welcome to ${appName}!

Open this link to confirm your email address:
${service.url}/welcome/${phrase}

Or type these words where ${appName} asks for them:
${phrase}

If you didn't sign up, you can ignore this message.`,
});

export const passwordResetMail = (service: Service, to: string, token: string): Mail => ({
  to,
  subject: `Choose a new password for ${appName}`,
  text: `Open this link within one hour to choose a new password:
${service.url}/password-reset/${token}

If you didn't ask for this, you can ignore this message. Your password stays as it is.`,
});

export const emailChangeMail = (to: string, newEmail: string, phrase: string): Mail => ({
  to,
  subject: `Change your email address for ${appName}`,
  text: `Somebody asked to change the email address of your ${appName} account to ${newEmail}.

To confirm it, type these words where ${appName} asks for the code of this address:
${phrase}

If it wasn't you, sign in and change your password.`,
});
