import { onStart } from "@service/requests/registry";
import { addMembers } from "./membership";

// A group of the operator's file is made once. From then on its admins rule.
onStart((service) => {
  const { store, deployment } = service;
  const isNew = ({ id }: { readonly id: string }) =>
    !store.get(":organizations", id) && !store.get(":teams", id);
  store.transaction(() => {
    for (const { id, name, isForTeaching, capacity, admins } of deployment.organizations.filter(isNew)) {
      store.put(":organizations", id, { id, name, "school?": isForTeaching, capacity });
      addMembers(service, id, admins, true);
    }
    for (const { id, name, isForTeaching, capacity, admins } of deployment.teams.filter(isNew)) {
      store.put(":teams", id, { id, name, "student-team?": isForTeaching, capacity, templates: [] });
      addMembers(service, id, admins, true);
    }
  });
});
