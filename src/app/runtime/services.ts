import { releasesOf } from '@/domain/releases';
import { SERVICES, type Services } from '@/domain/services';
import { repository } from '../../../package.json';

/** Where the outside services are; whoever serves the page may name others. */
export const services: Services = {
  ...SERVICES,
  releases: releasesOf(repository),
  ...globalThis.window?.__ZV_CONFIG__?.services,
};
