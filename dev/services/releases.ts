/*
 * Lists releases in the form of GitHub and serves their packages. A package is text made from its
 * file name, so the size and digest in the list match the bytes of a later download without
 * anything being stored. The download URLs contain `/github`, which the routes don't, so they
 * resolve when the app is mounted there.
 */
import { createHash } from 'node:crypto';
import { Hono } from 'hono';

/** The content of a package, which nobody here unpacks. */
const contentOf = (name: string) => Buffer.from(`The Android package ${name}. `.repeat(4000));

const NOTES = `# What changed
- **Widgets** for the diary
- Fixed \`sync\` over slow lines

[All changes](https://example.org/changes)`;

/** Newest first, as they were published. */
const releases = [
  { tag: 'v1.4.1-dev.9', at: '2026-02-20T08:00:00Z' },
  { tag: 'v1.5.0', at: '2026-02-18T08:00:00Z', notes: NOTES },
  { tag: 'v1.4.1-dev.10', at: '2026-02-12T08:00:00Z' },
  { tag: 'v1.4.0-dev.5', at: '2026-02-01T08:00:00Z' },
  { tag: 'v1.4.0', at: '2026-01-20T08:00:00Z' },
];

/** The releases of a repository as GitHub lists them, with packages for phones and watches. */
export function github() {
  // A hyphen in the tag makes a prerelease. Ids fall with the place, from 1000, so newer releases
  // have higher ones.
  const listed = (origin: string) =>
    releases.map(({ tag, at, notes = '' }, place) => ({
      id: 1000 - place,
      tag_name: tag,
      name: `Zelvora ${tag}`,
      body: notes,
      html_url: `https://example.org/releases/${tag}`,
      draft: false,
      prerelease: tag.includes('-'),
      published_at: at,
      assets: [`app-wear-${tag}.apk`, `app-${tag}.apk`].map((name) => ({
        name,
        content_type: 'application/vnd.android.package-archive',
        size: contentOf(name).length,
        digest: `sha256:${createHash('sha256').update(contentOf(name)).digest('hex')}`,
        browser_download_url: `${origin}/github/download/${tag}/${name}`,
      })),
    }));
  const originOf = (url: string) => new URL(url).origin;
  // The route for the latest release takes the first that is no prerelease: v1.5.0, though
  // v1.4.1-dev.9 stands before it.
  return new Hono()
    .get('/repos/:owner/:name/releases', (c) =>
      c.json(listed(originOf(c.req.url)).slice(0, Number(c.req.query('per_page') ?? 30))),
    )
    .get('/repos/:owner/:name/releases/latest', (c) =>
      c.json(listed(originOf(c.req.url)).find(({ prerelease }) => !prerelease)),
    )
    .get('/download/:tag/:file', (c) => c.body(contentOf(c.req.param('file'))));
}
