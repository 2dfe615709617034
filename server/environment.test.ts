import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { checkEnvironment, VARIABLES } from './environment';

test('every variable in the documentation is known to the server, with its rule', () => {
  const pages = ['DEPLOY.md', 'CONTRIBUTING.md'].map((name) => readFileSync(name, 'utf8'));
  const names = pages
    .join()
    .match(/`[A-Z]+(_\d)?_?[A-Z_]+(?==[^`]*`|`)/g)!
    .map((name) => name.slice(1));
  expect(names.length).toBeGreaterThan(30);
  expect(names.filter((name) => !VARIABLES[name.replace(/_\d_/, '_')])).toEqual([]);
});

test.each([
  ['BACKUP_SCHEDULE', 'dayly', 'weekly'],
  ['BACKUP_TIME', '3 am', '3:00'],
  ['BACKUP_RETENTION', 'all', '7'],
  ['PORT', '80800', '80'],
  ['HOST', 'http://kitchen', '0.0.0.0'],
  ['HOST', '[::', '::'],
  ['DATA_DIR', '/dev/null/data', '.'],
  ['BASE_PATH', 'zelvora', '/zelvora/'],
  ['ALLOWED_HOSTS', 'https://food.example.org', 'food.example.org, kitchen:4280'],
  ['INSECURE_COOKIES', 'yes', '1'],
  ['SMTP_FROM', 'me', 'Zelvora <food@example.org>'],
  ['AI_PROVIDER', 'Claude', 'claude'],
  ['OIDC_2_ISSUER_URL', 'id.example.org', 'https://id.example.org'],
  ['OIDC_AUTO_REGISTER_NEW_USERS', 'never', 'False'],
])(
  '%s=%s is refused with a sentence that names the right values, and %s is taken',
  async (name, wrong, right) => {
    await expect(checkEnvironment({ [name]: wrong })).rejects.toThrow(`${name} takes `);
    await checkEnvironment({ [name]: right });
    const empty = { [name]: '' };
    await checkEnvironment(empty);
    expect(empty).toEqual({});
  },
);
