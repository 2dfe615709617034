export { handleBackButton, registerBackHandler } from './back';
export { navigateBack, navigateTo, route, type Route } from './route';
