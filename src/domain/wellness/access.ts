const SCOPE = 'https://www.googleapis.com/auth/googlehealth.';

/** The permissions that the app asks Google for, by topic. */
export const GOOGLE_SCOPES = {
  activity: `${SCOPE}activity_and_fitness.readonly`,
  health: `${SCOPE}health_metrics_and_measurements.readonly`,
  sleep: `${SCOPE}sleep.readonly`,
  places: `${SCOPE}location.readonly`,
};

const AT_HOME = /^[\d.]+$|^\[|^[^.]+$|\.(local|lan|home|internal|home\.arpa)$/;

/** Whether an address is on the computer on which the browser runs. */
export const isLocalhost = ({ hostname }: URL) => /^(localhost|127\.0\.0\.1)$/.test(hostname);

/**
 * Whether a provider accepts an address to send people back to. It needs https and a public name,
 * or has to be on the person's own computer.
 */
export const isAccepted = (address: URL): boolean =>
  isLocalhost(address) || (address.protocol === 'https:' && !AT_HOME.test(address.hostname));

const USUAL_PORT = 4280;

/**
 * Returns the address to register with a provider: the server's own, or "localhost" for a browser
 * on the server itself.
 */
export function addressToRegister(own: string): URL {
  const address = new URL(own);
  if (isAccepted(address)) return address;
  return new URL(`http://localhost:${address.port || USUAL_PORT}${address.pathname}`);
}
