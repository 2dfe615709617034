/*
 * Checks which callback address is registered with a provider.
 */
import { expect, test } from 'vitest';
import { addressToRegister } from './access';

const PATH = '/api/wellness/withings/callback';

// A refused address becomes "localhost" and keeps its port, such as 4300. Without one it gets
// 4280. The path stays the same.
test.each([
  ['https://food.example.org', 'https://food.example.org'],
  ['https://example.org/zelvora', 'https://example.org/zelvora'],
  ['http://localhost:4280', 'http://localhost:4280'],
  ['http://192.168.1.5:4300', 'http://localhost:4300'],
  ['https://192.168.1.5', 'http://localhost:4280'],
  ['http://food.example.org', 'http://localhost:4280'],
  ['https://kitchen.local', 'http://localhost:4280'],
])('for %s providers take %s', (own, address) => {
  expect(addressToRegister(own + PATH).href).toBe(address + PATH);
});
