const SCOPE = 'https://www.googleapis.com/auth/googlehealth.';

/** What Google is asked for, by what it is about. */
export const GOOGLE_SCOPES = {
  activity: `${SCOPE}activity_and_fitness.readonly`,
  health: `${SCOPE}health_metrics_and_measurements.readonly`,
  sleep: `${SCOPE}sleep.readonly`,
  places: `${SCOPE}location.readonly`,
};

const AT_HOME = /^[\d.]+$|^\[|^[^.]+$|\.(local|lan|home|internal|home\.arpa)$/;

/** The computer that a browser runs on. */
export const isLocalhost = ({ hostname }: URL) => /^(localhost|127\.0\.0\.1)$/.test(hostname);

/** Providers lead people back to addresses with https and a public name, and to their own computer. */
export const isAccepted = (address: URL): boolean =>
  isLocalhost(address) || (address.protocol === 'https:' && !AT_HOME.test(address.hostname));

const USUAL_PORT = 4280;

/** The address to register for a server: its own, or as a browser on the server itself calls it. */
export function addressToRegister(own: string): URL {
  const address = new URL(own);
  if (isAccepted(address)) return address;
  return new URL(`http://localhost:${address.port || USUAL_PORT}${address.pathname}`);
}
