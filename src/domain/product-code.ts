/**
 * Restores the zeros that small American packages leave out of their barcode (UPC-E). Its last
 * digit says where they belong.
 */
function withZeros(short: string): string {
  const [system, a, b, c, d, e, last, check] = [...short];
  const at = Number(last);
  let number = `${a}${b}${c}${d}${e}0000${last}`;
  if (at < 3) number = `${a}${b}${last}0000${c}${d}${e}`;
  else if (at === 3) number = `${a}${b}${c}00000${d}${e}`;
  else if (at === 4) number = `${a}${b}${c}${d}00000${e}`;
  return `${system}${number}${check}`;
}

/** Returns a scanned barcode in the form that databases use. American ones get a zero in front. */
export function productCode(scanned: string, isUpcE = false): string {
  const code = isUpcE && /^\d{8}$/.test(scanned) ? withZeros(scanned) : scanned;
  return /^\d{12}$/.test(code) ? `0${code}` : code;
}

/** Whether a food's barcode is one from a package. Foods of other databases have their id there. */
export const isProductCode = (barcode: string) => /^\d+$/.test(barcode.trim());
