/*
 * Runs addresses of pictures through `portableImage` with one fixed set of places, and compares
 * what is kept: a path for the own server, a whole address for others, or nothing.
 */
import { expect, test } from 'vitest';
import { portableImage } from './item-image';

const places = {
  own: ['/food', 'https://here.example/food', 'https://home.example'],
  restoreCopy: (url: string) => (url.endsWith('/known') ? '/uploads/a.jpg' : null),
};
/**
 * Addresses that begin like this contain "/image_cache/". If `restoreCopy` doesn't know one, only
 * a name with the pattern of an upload leads back to "/uploads/", so "picture.jpg" is lost.
 */
const copy = 'https://localhost/_files_/image_cache/';

test.each([
  ['/uploads/a.jpg', '/uploads/a.jpg'],
  ['/food/uploads/a.jpg', '/uploads/a.jpg'],
  ['https://here.example/food/uploads/a.jpg', '/uploads/a.jpg'],
  ['https://home.example/uploads/a.jpg', '/uploads/a.jpg'],
  ['https://else.example/uploads/a.jpg', 'https://else.example/uploads/a.jpg'],
  ['https://home.example.org/uploads/a.jpg', 'https://home.example.org/uploads/a.jpg'],
  ['/food/api/proxy?url=https%3A%2F%2Fx.example%2Fa.jpg%3Fw%3D1', 'https://x.example/a.jpg?w=1'],
  [`${copy}known`, '/uploads/a.jpg'],
  [`${copy}1700000000000-0a1b2c3d.jpg`, '/uploads/1700000000000-0a1b2c3d.jpg'],
  [`${copy}picture.jpg`, ''],
  ['blob:https://here.example/0a1b-2c3d#/uploads/a.jpg', '/uploads/a.jpg'],
  ['data:image/jpeg;base64,AAAA', 'data:image/jpeg;base64,AAAA'],
])('%s is kept as "%s"', (url, kept) => expect(portableImage(url, places)).toBe(kept));
