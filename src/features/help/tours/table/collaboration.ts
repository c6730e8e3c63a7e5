/*
 * Declares the skills about working with others, as videos with an article to read instead, plus
 * one entry taken from the notes table. Two introductions stand without prerequisites, one for
 * collaboration and one for comments, and the later videos each build on one of them. The videos
 * have no steps and await no events.
 */
import type { SkillGroup } from "../skill";
import { readme } from "./notes";

/**
 * Required by the videos on adding people, on contributions and on private drafts.
 */
const collaboration = [":videos.collab/how-to"] as const;
/**
 * Required by the videos on sorting comments and on working with them.
 */
const comments = [":videos.comments/intro"] as const;

/**
 * `readme` is the object from the notes table, so an edit there shows here as well. The video on
 * private drafts is also listed among the drafts, under another id and with another prerequisite;
 * since acquired skills are looked up by id, the two entries count separately.
 */
export const collaborationGroup: SkillGroup = {
  label: "Collaboration",
  icon: ":ui/users",
  color: "pink",
  skills: [
    {
      id: ":videos.collab/how-to",
      label: "Intro to Collaboration",
      subtitle: "Write in the same document at the same time.",
      time: 30,
      video: { id: "collaboration", title: "Intro to Collaboration" },
      article: ["sharing", "share-a-draft"],
    },
    {
      id: ":videos.comments/intro",
      label: "Intro to Comments",
      subtitle: "Say something about a passage without touching it.",
      time: 60,
      video: { id: "comments", title: "Intro to Comments" },
      article: ["comments", "comment"],
    },
    readme,
    {
      id: ":videos.comments/tag-sort",
      label: "Tagging & Sorting Comments",
      subtitle: "Find the comments that matter now.",
      time: 25,
      prerequisites: comments,
      video: { id: "sorting-comments", title: "Tagging & Sorting Comments" },
      article: ["comments", "find-a-comment"],
    },
    {
      id: ":videos.comments/working",
      label: "Working with Comments",
      subtitle: "Answer them, resolve them and get them out of the way.",
      time: 30,
      prerequisites: comments,
      video: { id: "working-with-comments", title: "Working with Comments" },
      article: ["comments", "comment"],
    },
    {
      id: ":videos.collab/add-remove",
      label: "Adding and Removing Collaborators",
      subtitle: "Decide who may read, comment and write.",
      time: 45,
      prerequisites: collaboration,
      video: { id: "collaborators", title: "Adding and Removing Collaborators" },
      article: ["sharing", "roles"],
    },
    {
      id: ":videos.collab/contributions",
      label: "Seeing Collaborators and Their Contributions",
      subtitle: "See who is here, and who wrote what.",
      time: 45,
      prerequisites: collaboration,
      video: { id: "contributions", title: "Seeing Collaborators and Their Contributions" },
      article: ["snapshots", "see-what-has-changed"],
    },
    {
      id: ":videos.collab/private-drafts",
      label: "How to Create Private Drafts",
      subtitle: "Try something out before the others see it.",
      time: 80,
      prerequisites: collaboration,
      video: { id: "private-drafts", title: "How to Create Private Drafts" },
      article: ["copies", "make-a-copy"],
    },
  ],
};
