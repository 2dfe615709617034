/** Characters: far more than anybody writes. */
export const LONGEST = 50_000;
/** A photo that never became a file stands in its record as text. */
const LARGEST_PICTURE = 5_000_000;
const PICTURES = ['img_url', 'imgUrl'];

function cut(name: string, value: unknown): unknown {
  if (name.length > LONGEST) return undefined;
  if (typeof value !== 'string' || value.length <= LONGEST) return value;
  if (PICTURES.includes(name)) return value.length > LARGEST_PICTURE ? null : value;
  return value.slice(0, LONGEST);
}

/**
 * A record as it is kept. Other people's lists may hold it, too, so its texts have an end. Longer ones are
 * cut and not refused: a phone whose record is refused would never be in step again.
 */
export function toJson(record: unknown): string {
  const json = JSON.stringify(record);
  return json.length > LONGEST ? JSON.stringify(record, cut) : json;
}
