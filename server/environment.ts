import { accessSync, constants, existsSync, mkdirSync } from 'node:fs';
import { isIP } from 'node:net';
import { join } from 'node:path';
import { MODEL_PROVIDERS } from '@/assistant/model-providers';
import { isRhythm, usableRetention, usableTime } from '@/domain/backup-schedule';
import { senderIn } from './mail';

/** Returns whether the variable is set to 1 or true. */
export const isOn = (name: string): boolean => /^(1|true)$/i.test(process.env[name] ?? '');

interface Rule {
  /** Completes the sentence "PORT takes …". */
  takes: string;
  isRight: (value: string) => boolean;
}

const anything: Rule = { takes: 'any text', isRight: () => true };
const flag: Rule = {
  takes: 'true or false',
  isRight: (value) => /^(1|0|true|false)$/i.test(value),
};
const oneOf = (...values: string[]): Rule => ({
  takes: `${values.slice(0, -1).join(', ')} or ${values.at(-1)}`,
  isRight: (value) => values.includes(value),
});
const port: Rule = {
  takes: 'a number from 1 to 65535',
  // With 0 the system chooses a free port.
  isRight: (value) => /^\d+$/.test(value) && Number(value) < 65_536,
};
const address: Rule = {
  takes: 'an address that begins with https:// or http://',
  isRight: (value) => /^https?:\/\//i.test(value) && URL.canParse(value),
};
const NAME = /^[\w.-]+(:\d+)?$/;
const name: Rule = {
  takes: 'a name such as mail.example.org, or an IP address',
  isRight: (value) => NAME.test(value) || isIP(value) > 0,
};
const list = (one: Rule, takes: string): Rule => ({
  takes,
  isRight: (value) => value.split(/[\s,]+/).every((part) => !part || one.isRight(part)),
});

function isWritable(folder: string): boolean {
  try {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
    accessSync(folder, constants.W_OK);
    return true;
  } catch {
    return false;
  }
}

/** The rule for each variable's value. DEPLOY.md describes what the variables do. */
export const VARIABLES: Record<string, Rule> = {
  PORT: port,
  HOST: { ...name, takes: 'an IP address of this machine, or 0.0.0.0 for all of them' },
  DATA_DIR: { takes: 'a folder that this server can write to', isRight: isWritable },
  BASE_PATH: {
    takes: 'a path such as /zelvora',
    isRight: (value) => /^(\/[\w.~-]+)*\/?$/.test(value),
  },
  ALLOWED_HOSTS: list(name, 'names such as food.example.org, with commas between them'),
  INSECURE_COOKIES: flag,
  RECOVERY_TOKEN: anything,
  NODE_EXTRA_CA_CERTS: { takes: 'a file with certificates', isRight: existsSync },
  TZ: anything,
  BACKUP_SCHEDULE: { ...oneOf('off', 'daily', 'weekly', 'monthly'), isRight: isRhythm },
  BACKUP_TIME: { takes: 'a time of day such as 03:00', isRight: (value) => !!usableTime(value) },
  BACKUP_RETENTION: {
    takes: 'a number from 1 to 99',
    isRight: (value) => /^\d+$/.test(value) && !!usableRetention(value),
  },
  SMTP_HOST: name,
  SMTP_PORT: port,
  SMTP_USER: anything,
  SMTP_PASS: anything,
  SMTP_FROM: {
    takes: 'a mail address, or "Zelvora <food@example.org>"',
    isRight: (value) => !!senderIn(value),
  },
  SMTP_SECURE: flag,
  OFF_USERNAME: anything,
  OFF_PASSWORD: anything,
  AI_PROVIDER: oneOf(...Object.keys(MODEL_PROVIDERS)),
  AI_API_KEY: anything,
  AI_MODEL: anything,
  AI_BASE_URL: address,
  WEBHOOKS_ENABLED: flag,
  SERVICES_URL: address,
  DIST_DIR: {
    takes: 'a folder with the built page',
    isRight: (value) => existsSync(join(value, 'index.html')),
  },
  DRAVICK_CONNECTED: flag,
  ZELVORA_FAULTS: flag,

  OIDC_ISSUER_URL: address,
  OIDC_CLIENT_ID: anything,
  OIDC_CLIENT_SECRET: anything,
  OIDC_REDIRECT_URIS: list(address, 'addresses that begin with https:// or http://'),
  OIDC_DISPLAY_NAME: anything,
  OIDC_LOGO_URL: anything,
  OIDC_SCOPE: anything,
  OIDC_TOKEN_ENDPOINT_AUTH_METHOD: oneOf('client_secret_post', 'client_secret_basic', 'none'),
  OIDC_AUTO_LINK_VERIFIED_EMAIL: flag,
  OIDC_AUTO_REGISTER_NEW_USERS: flag,
  OIDC_ADMIN_GROUP_CLAIM: anything,
  OIDC_ADMIN_GROUP_VALUE: anything,
  OIDC_ENABLE_EMAIL_PASSWORD_LOGIN: flag,
};

/** Throws an error that names the first wrong variable. Empty variables count as not set. */
export async function checkEnvironment(env = process.env): Promise<void> {
  for (const [name, value] of Object.entries(env)) {
    // A second provider has OIDC_2_ISSUER_URL and so on.
    const general = name.replace(/^OIDC_\d+_/, 'OIDC_');
    const rule = Object.hasOwn(VARIABLES, general) ? VARIABLES[general] : undefined;
    if (!rule) continue;
    if (!value) delete env[name];
    else if (!rule.isRight(value)) throw new Error(`${name} takes ${rule.takes}, not "${value}".`);
  }
}
