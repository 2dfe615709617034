import { releasesOf } from '@/domain/releases';
import { SERVICES, type Services } from '@/domain/services';
import { repository } from '../../../package.json';

/** The addresses of outside services, such as food databases. Whoever serves the page may set others. */
export const services: Services = {
  ...SERVICES,
  releases: releasesOf(repository),
  ...globalThis.window?.__ZV_CONFIG__?.services,
};
