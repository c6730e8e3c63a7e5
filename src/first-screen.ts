// All that a visitor needs to sign up or log in. Every other folder comes later, through `features.ts`.
import "@features/account/client";
import "@client/core/client";
import "@client/shell/links";
import "@client/shell/mount";
import "@client/ui/client";
