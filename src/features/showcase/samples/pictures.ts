/**
 * Keeps small drawings in code and turns them into data addresses, so that a picture needs no
 * request. Each drawing is only the inside of an svg element, and its shapes are meant for the 90
 * by 120 view box added around it.
 */
const drawings: Readonly<Record<string, string>> = {
  "marsh.svg": `<path fill="#f3d9b8" d="M0 0h90v120H0z"/><circle cx="58" cy="58" r="15" fill="#e98f5a"/>
    <path fill="#5d8a94" d="M0 66h90v54H0z"/><path fill="#34555a" d="M0 96q30-16 90 4v20H0z"/>`,
  "posts.svg": `<path fill="#cdd9e3" d="M0 0h90v120H0z"/><path fill="#8199ad" d="M0 62h90v58H0z"/>
    <path fill="#33404d" d="M16 50h6v56h-6zM42 54h4v34h-4zM61 57h3v21h-3zM75 59h2v12h-2z"/>`,
  "portrait.svg": `<path fill="#e9c9a3" d="M0 0h90v120H0z"/><circle cx="45" cy="52" r="18" fill="#6b4632"/>
    <ellipse cx="45" cy="108" rx="36" ry="33" fill="#2f6f73"/>`,
};

/** Stands in for the uploaded picture of that name. */
export function pictureAt(path: string): string {
  // "a/b/marsh.svg" is looked up as "marsh.svg". Without a slash lastIndexOf gives -1, so the
  // slice starts at 0 and keeps the whole name.
  const drawing = drawings[path.slice(path.lastIndexOf("/") + 1)];
  const picture = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 90 120">${drawing}</svg>`;
  // The encoding is needed because the colours contain "#", which would otherwise begin a fragment
  // and cut the picture short.
  return `data:image/svg+xml,${encodeURIComponent(picture)}`;
}
