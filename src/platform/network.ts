/*
 * Asks for the connection's status once, or passes each later change to a callback.
 */
import { Network, type ConnectionStatus } from '@capacitor/network';

export const networkStatus = () => Network.getStatus();
export const onNetworkChange = (run: (status: ConnectionStatus) => void) =>
  Network.addListener('networkStatusChange', run);
