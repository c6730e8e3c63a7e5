// All that a visitor needs to sign up or log in. Every other folder comes later, through `features.ts`.
import "./account/client";
import "./core/client";
import "./shell/links";
import "./shell/mount";
import "./ui/client";
