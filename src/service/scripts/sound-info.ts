import { between, dictOf, isNothing, isPlain, listOf, recordOf } from "@model/data/shapes";
import { isText } from "@service/requests/request-checks";
import { isSoundStatuses } from "@service/statuses/stored-statuses";

const isTemplateText = recordOf({ t: isText });
const isMargin = recordOf({}, isTemplateText);
const isNoteCategory = recordOf({
  id: isText,
  name: isText,
  icon: isText,
  "created-at": (value) => value instanceof Date,
});
const isPage = between(-10_000, 10_000);

/** A script's info is a free map, but these keys are drawn on every co-writer's desk and page. */
export const isSoundInfo = recordOf({
  tags: listOf(isText),
  statuses: isSoundStatuses,
  production: recordOf({
    revisions: dictOf(recordOf({ id: isText, label: isText, color: isText })),
    "revision-order": listOf(isText),
    "base-revision-id": isText,
  }),
  notes: recordOf({ categories: dictOf((category) => isNothing(category) || isNoteCategory(category)) }),
  episode: isPlain,
  "written-by": isText,
  "page-target": isPlain,
  distro: recordOf({
    "enabled?": isPlain,
    "group-id": isText,
    "export-settings": recordOf({ watermark: isText, character: isText }, isPlain),
  }),
  page: recordOf({ header: isMargin, footer: isMargin, offset: isPage, "first-header-page": isPage }),
  "title-page": recordOf({
    source: isTemplateText,
    contact: isTemplateText,
    "contact-left": isTemplateText,
    "image-id": isText,
    "image-script-id": isText,
  }),
});
