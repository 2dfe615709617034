import { SERVICES, type Services } from '@/domain/services';

/** Where the outside services are; whoever serves the page may name others. */
export const services: Services = { ...SERVICES, ...globalThis.window?.__ZV_CONFIG__?.services };
