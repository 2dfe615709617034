export { closeOnBack, handleBackButton, pressBack, registerBackHandler } from './back';
export { accessIn, followLink } from './links';
export { goBack, navigateBack, navigateTo, route, type Route } from './route';
export { findPlace, type Place, type Screen } from './screens';
