/*
 * Checks that UPC-E codes get their zeros back before the leading zero is added: 04904403 becomes
 * 049000000443, then 0049000000443. Unflagged eight-digit codes stay as they are.
 */
import { expect, test } from 'vitest';
import { productCode } from './product-code';

test.each([
  ['036000291452', false, '0036000291452'],
  ['4000000000006', false, '4000000000006'],
  ['12345670', false, '12345670'],
  ['04904403', true, '0049000000443'],
  ['01234133', true, '0012300000413'],
  ['01234145', true, '0012340000015'],
  ['01234558', true, '0012345000058'],
  ['0049000000443', true, '0049000000443'],
])('%s, UPC-E %s, is %s', (scanned, isUpcE, code) => {
  expect(productCode(scanned, isUpcE)).toBe(code);
});
