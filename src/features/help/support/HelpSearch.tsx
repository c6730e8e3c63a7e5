/*
 * Lets somebody search the help articles and open one in a new tab. The search text lives in the
 * setting :support/title: typing writes it, and the next render reads it back and works out the
 * matches. The articles come from a query and are fetched when they are missing. Field, keys and
 * rows work on one list through a shared list id and active position.
 */
import { event } from "@client/core/loop/events";
import type { MutationStatus } from "@client/core/records/mutate";
import { useApp, useQuery } from "@client/core/views/view";
import { LinkButton } from "@client/ui/buttons/buttons";
import { LoadingDots } from "@client/ui/displays/Dots";
import { Icon } from "@client/ui/icons/Icon";
import { FilterField } from "@client/ui/inputs/FilterField";
import { useInstanceId } from "@client/ui/instance";
import { fuzzySearchByKeys } from "@client/ui/lists/fuzzy-searches";
import { OptionList, OptionRow, optionId } from "@client/ui/lists/OptionList";
import { useListKeys } from "@client/ui/lists/use-list-keys";
import { introVideoId } from "@model/product/build";
import { useEffect } from "react";
import { type HelpEntry, SEARCH_ID } from "./support-events";

/**
 * Limits a search only; the blank query lists every article that has a title.
 */
const MOST_FOUND = 10;

/** Words that are only misspelt score less. */
const WORDS_STAND_THERE = 0.55;

const texts = [":title", ":description"] as const;

/** Without a query all that have a title, else the best matches. */
export function findArticles(query: string, articles: readonly HelpEntry[]): readonly HelpEntry[] {
  if (!query.trim()) return articles.filter(({ title }) => title);
  const words = query.trim().split(/\s+/);
  // The letters of a short word, such as "how", are strewn over some text or other.
  const options = words.length > 1 ? { threshold: WORDS_STAND_THERE } : {};
  const found = fuzzySearchByKeys(query, texts, articles, { ...options, limit: MOST_FOUND });
  // The passes must stay in this order: single words find far more, so they are tried only when
  // the query as a whole finds nothing.
  if (found.length > 0) return found.map(({ item }) => item);
  // Of a whole question, such as "how do I export", only the long words tell what it is about.
  const byWord = words
    .filter((word) => word.length > 3)
    .flatMap((word) => fuzzySearchByKeys(word, texts, articles));
  byWord.sort((a, b) => b.score - a.score);
  return [...new Set(byWord.map(({ item }) => item))].slice(0, MOST_FOUND);
}

function useArticles() {
  const { dispatch } = useApp();
  const articles = useQuery(":support/articles");
  const status = useQuery(":mutation-status", ":support/knowledge-base") as MutationStatus | null | undefined;
  // The status tells its state by the keys it has, so their presence is tested and not their
  // value.
  const isLoading = Boolean(status && "pending?" in status);
  const hasFailed = Boolean(status && "error" in status);
  // An empty list counts as present, so a knowledge base without articles isn't fetched over and
  // over. A failure counts as not missing, too: otherwise each failed request would set off the
  // next one, where now the reader has to press Retry.
  const isMissing = !articles && !isLoading && !hasFailed;
  // Some ways into the panel only open it.
  useEffect(() => {
    if (isMissing) dispatch(event(":support/fetch-knowledge-base"));
  }, [isMissing, dispatch]);
  return { articles, isLoading, hasFailed };
}

export function HelpSearch() {
  const { dispatch, text } = useApp();
  const listId = useInstanceId();
  const query = String(useQuery(":ui/setting-value", ":support/title") ?? "");
  const { articles = [], isLoading, hasFailed } = useArticles();
  // Until the articles arrive this is empty, and the results area falls through to the dots, the
  // failure or the note that nothing was found.
  const found = findArticles(query, articles);
  const open = ({ href }: HelpEntry) => dispatch(event(":open-link", { href, target: "_blank" }));
  const keys = useListKeys({
    count: found.length,
    onChoose: (position, key) => {
      // Tab leads on to the buttons.
      if (key.key === "Tab") return false;
      // Without an active position the index is -1, which gives undefined, so nothing is opened.
      const article = found[position ?? -1];
      if (article) open(article);
      return true;
    },
  });
  const hasIntroduction = useQuery(":videos/available?", introVideoId);
  const label = text("support/search", "Search our help center...");
  return (
    <div className="support-search">
      <FilterField
        id={SEARCH_ID}
        listId={listId}
        activeId={optionId(listId, keys.active)}
        aria-label={label}
        placeholder={label}
        defaultValue={query}
        onText={(value) => {
          // A new text gives a new list, in which the old position could lie past the end, so the
          // first row becomes active again.
          keys.setActive(0);
          dispatch(event(":ui/set-value", { setting: ":support/title", value }));
        }}
        onKeyDown={keys.onKeyDown}
      />
      <div className="flex gap3">
        <LinkButton fontSize="f7" onClick={event(":support/open-help-guides")}>
          {text("support/open-help-guides", "Browse all guides")}
        </LinkButton>
        {hasIntroduction && (
          <LinkButton fontSize="f7" onClick={event(":open/plumet-intro")}>
            {text("support/watch-introduction", "Watch the introduction")}
          </LinkButton>
        )}
        {query.trim() && (
          <LinkButton fontSize="f7" onClick={event(":support/reset-search")}>
            {text("support/reset-search", "Clear search")}
          </LinkButton>
        )}
      </div>
      <div className="support-results" role="status">
        {found.length > 0 ? (
          <OptionList ref={keys.listRef} id={listId} label={text("support/guides", "Guides")}>
            {found.map((article, position) => (
              <OptionRow
                key={article.href}
                listId={listId}
                position={position}
                isActive={position === keys.active}
                onPick={() => open(article)}
              >
                {article.icon && <Icon icon={`:phosphor/${article.icon}`} color="muted" />}
                {article.title}
              </OptionRow>
            ))}
          </OptionList>
        ) : isLoading ? (
          <LoadingDots />
        ) : hasFailed ? (
          <p className="muted f7">
            {text("support/guides-failed", "The guides could not be loaded.")}{" "}
            <LinkButton fontSize="f7" onClick={event(":support/fetch-knowledge-base")}>
              {text("retry", "Retry")}
            </LinkButton>
          </p>
        ) : (
          query && <p className="muted f7">{text("support/empty-search", "No results found.")}</p>
        )}
      </div>
    </div>
  );
}
