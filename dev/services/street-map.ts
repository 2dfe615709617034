import { Hono } from 'hono';

const TILE = 256;
/**
 * At this zoom streets have their usual width. Closer they are wider, and farther away there are
 * fewer.
 */
const ZOOM = 15;
const BLOCK = 64;

/**
 * Draws a town by a lake. Its streets bend a little, and fit together where they go from one tile
 * to the next.
 */
function draw(zoom: number, x: number, y: number): string {
  const scale = 2 ** (zoom - ZOOM);
  const [left, top, side] = [(x * TILE) / scale, (y * TILE) / scale, TILE / scale];
  const step = BLOCK * Math.max(1, Math.ceil(side / TILE));
  const bend = (along: number, place: number) => place + 14 * Math.sin(along / 90 + place / 500);
  const lines = (from: number, along: number, isAcross: boolean) => {
    const streets: string[] = [];
    for (
      let place = Math.floor(from / step) * step - step;
      place < from + side + step;
      place += step
    ) {
      const points = Array.from({ length: 17 }, (_, part) => {
        const [at, beside] = [along + (part / 16) * side, place];
        const [h, v] = isAcross ? [at, bend(at, beside)] : [bend(at, beside), at];
        return `${(h - left).toFixed(1)},${(v - top).toFixed(1)}`;
      });
      const isMain = (place / step) % 4 === 0;
      streets.push(
        `<polyline points="${points.join(' ')}" stroke="${isMain ? '#f7d58b' : '#fff'}" stroke-width="${((isMain ? 7 : 4) * side) / TILE}"/>`,
      );
    }
    return streets.join('');
  };
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${TILE}" height="${TILE}" viewBox="0 0 ${side} ${side}"><rect width="100%" height="100%" fill="${(x * 7 + y * 3) % 5 ? '#ece8e1' : '#cfe5c0'}"/><g fill="none">${lines(top, left, true)}${lines(left, top, false)}</g></svg>`;
}

/**
 * Sends tiles as OpenStreetMap does, with streets that don't exist. Like there, a page that doesn't
 * say where it comes from gets none.
 */
export const streetMap = () =>
  new Hono().get('/:zoom/:x/:file', (c) => {
    const [zoom, x, y] = [c.req.param('zoom'), c.req.param('x'), c.req.param('file')].map((part) =>
      Number(part.replace('.png', '')),
    );
    if (!c.req.header('referer')) return c.text('Access blocked: Referer is required.', 403);
    const isThere = (part: number) => Number.isInteger(part) && part >= 0 && part < 2 ** zoom!;
    if (!(zoom! >= 0 && zoom! <= 19) || !isThere(x!) || !isThere(y!))
      return c.text('There is no such tile.', 404);
    return c.body(draw(zoom!, x!, y!), 200, { 'Content-Type': 'image/svg+xml' });
  });
