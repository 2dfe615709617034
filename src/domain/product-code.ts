/** Small American packets leave out the zeros of their number (UPC-E), and say in its last digit where. */
function withZeros(short: string): string {
  const [system, a, b, c, d, e, last, check] = [...short];
  const at = Number(last);
  let number = `${a}${b}${c}${d}${e}0000${last}`;
  if (at < 3) number = `${a}${b}${last}0000${c}${d}${e}`;
  else if (at === 3) number = `${a}${b}${c}00000${d}${e}`;
  else if (at === 4) number = `${a}${b}${c}${d}00000${e}`;
  return `${system}${number}${check}`;
}

/**
 * A scanned barcode as shops and databases know it, whoever read it: American ones have a zero
 * before them.
 */
export function productCode(scanned: string, isUpcE = false): string {
  const code = isUpcE && /^\d{8}$/.test(scanned) ? withZeros(scanned) : scanned;
  return /^\d{12}$/.test(code) ? `0${code}` : code;
}

/** Whether a food's barcode is one that stands on packets. Foods of other databases have their number there. */
export const isProductCode = (barcode: string) => /^\d+$/.test(barcode.trim());
