import { onStart } from "@service/requests/registry";
import type { Service } from "@service/start";
import { addMembers, isActive, membersOf } from "./membership";
import type { Organization, Team } from "./records";

/**
 * Adds the admins whom the file didn't name at the last start, so that a wrong address can be corrected and who was
 * removed stays so. A group without any admin who has come gets all of them.
 */
function addNamedAdmins(service: Service, group: Team | Organization, admins: readonly string[]): void {
  const members = membersOf(service, group.id);
  // Groups of an earlier version don't know whom it named.
  const known = group["named-admins"] ?? members.map(({ email }) => email);
  const isRuled = members.some((member) => member.admin && member["account-id"] && isActive(member));
  addMembers(service, group.id, isRuled ? admins.filter((email) => !known.includes(email)) : admins, true);
}

// A group of the operator's file is made once, and its admins rule it. The file corrects who they are and the capacity.
onStart((service) => {
  const { store, deployment } = service;
  store.transaction(() => {
    for (const { id, name, isForTeaching, capacity, admins } of deployment.organizations) {
      // What has begun as a team stays one, or its members would stand among the organisation's admins.
      if (store.get(":teams", id)) continue;
      const stored = store.get(":organizations", id) ?? { id, name, "school?": isForTeaching };
      addNamedAdmins(service, stored, admins);
      store.put(":organizations", id, { ...stored, capacity, "named-admins": admins });
      for (const team of store.find(":teams", "organization-id", id))
        store.put(":teams", team.id, { ...team, capacity });
    }
    for (const { id, name, isForTeaching, capacity, admins } of deployment.teams) {
      if (store.get(":organizations", id)) continue;
      const stored = store.get(":teams", id) ?? { id, name, "student-team?": isForTeaching, templates: [] };
      addNamedAdmins(service, stored, admins);
      store.put(":teams", id, { ...stored, capacity, "named-admins": admins });
    }
  });
});
