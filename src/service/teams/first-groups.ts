import { onStart } from "@service/requests/registry";
import { addMembers, isActive, membersOf } from "./membership";

// A group of the operator's file is made once. From then on its admins rule, until the last of them closes their account.
onStart((service) => {
  const { store, deployment } = service;
  const isNew = ({ id }: { readonly id: string }) =>
    !store.get(":organizations", id) && !store.get(":teams", id);
  store.transaction(() => {
    for (const { id, name, isForTeaching, capacity } of deployment.organizations.filter(isNew))
      store.put(":organizations", id, { id, name, "school?": isForTeaching, capacity });
    for (const { id, name, isForTeaching, capacity } of deployment.teams.filter(isNew))
      store.put(":teams", id, { id, name, "student-team?": isForTeaching, capacity, templates: [] });
    for (const { id, admins } of [...deployment.organizations, ...deployment.teams]) {
      const isRuled = membersOf(service, id).some((member) => member.admin && isActive(member));
      if (!isRuled) addMembers(service, id, admins, true);
    }
  });
});
