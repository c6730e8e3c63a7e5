// Here and not with the rest of core/: the worker starts once its scripts are there.
import "@client/core/channels/worker-channel";
import "./failures";
import "./font-failures";
import "./load-draft";
import "./queries";
import "./results";
