import type { TopicContext } from "@desktop-host/loop/topics";

export function showAbout({ host, inBackground }: TopicContext): void {
  inBackground(async () => {
    await host.shell.dialogs.ask({
      title: `About ${host.appName}`,
      message: `${host.appName} ${host.version}\nService: ${host.service}`,
      buttons: ["OK"],
    });
  });
}
