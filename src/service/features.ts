// Each feature registers its records, queries, actions, messages and addresses when it is imported.
import "./accounts/sign-in";
import "./accounts/actions";
import "./accounts/password-reset";
import "./desk/desk";
import "./drafts/editing";
import "./drafts/forks";
import "./drafts/snapshots";
import "./scripts/actions";
import "./scripts/new-script";
import "./sharing/invitations";
import "./support/reports";
import "./least-answers";
