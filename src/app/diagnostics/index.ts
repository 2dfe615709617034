export { APP_VERSION } from './version';
export { installLogCapture } from './capture';
export {
  clearLogBuffer,
  getDiagnosticsLog,
  isVerboseLogging,
  logVerbose,
  setDiagnosticsVersion,
} from './lines';
export { getLogFileInfo, setVerboseLogging, type FileOfLog } from './log-file';
export { clearCrashMarker, getCrashFileInfo, hasCrashFile } from './crash-file';
export { endAsked } from './asked-early';
export { installRequestIdFetch } from './request-ids';
export { installViewportLogger } from './viewport';
export { shareDiagnosticsFile } from './share';
