export {
  accountChanged,
  accountGeneration,
  authLoaded,
  currentUser,
  LOCAL_USER,
  makesFirstAccount,
  nativeSetupPending,
  onAccountChange,
  setupRequired,
  signInProblem,
  userMgmtActive,
} from './state';
export {
  forgetPerson,
  hasChangedHands,
  isKnownHere,
  keepAccount,
  keepCsrf,
  keepLocalUser,
  storedUser,
  storedUserMgmt,
  storageIdOf,
  sameSession,
  setUserMgmt,
  showPerson,
  storedUserId,
} from './person';
export {
  accountGate,
  accountReadyFor,
  gateKey,
  localCopyIsCurrent,
  localDataIsThisAccount,
  serverKey,
  signedInId,
  whenLocalCopyIsCurrent,
  type AccountGateState,
} from './gate';
export { readOwner, type AccountOwnerTag } from './owner';
export { endSession, forgetServerCookies } from './end';
