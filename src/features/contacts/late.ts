import { placeSettingsTab } from "@features/settings/registry";
import { ContactsTab } from "./ContactsTab";
import { DistributionRecipientSettings } from "./DistributionRecipientSettings";
import "./contact-events";
import "./group-events";
import "./contacts.css";

placeSettingsTab(":project/contacts", ContactsTab);
placeSettingsTab(":production/distribution", DistributionRecipientSettings);
