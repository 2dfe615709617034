export { say, showError, showInfo, showSuccess, showToast, toasts, type Toast } from './toasts';
export { confirmDialog, confirmRequest, type ConfirmRequest } from './confirm';
export { downloadBlob } from './download';
export { allowNotices, notify, type Notice } from './notify';
