/** In characters. Nobody writes texts of this length. */
export const LONGEST_TEXT = 50_000;
/** If the upload of a photo fails, its record holds the photo itself as a text. */
const LARGEST_PICTURE = 5_000_000;
const PICTURES = ['img_url', 'imgUrl'];

function cut(name: string, value: unknown): unknown {
  if (name.length > LONGEST_TEXT) return undefined;
  if (typeof value !== 'string' || value.length <= LONGEST_TEXT) return value;
  if (PICTURES.includes(name)) return value.length > LARGEST_PICTURE ? null : value;
  return value.slice(0, LONGEST_TEXT);
}

/**
 * Returns the JSON of a record as the database keeps it. Longer texts are cut, because a shared record is in
 * the lists of other people, too. They are not refused: a phone would send the same record again for ever.
 */
export function toJson(record: unknown): string {
  const json = JSON.stringify(record);
  return json.length > LONGEST_TEXT ? JSON.stringify(record, cut) : json;
}
