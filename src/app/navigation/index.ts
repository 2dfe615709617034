export { closeOnBack, handleBackButton, pressBack, registerBackHandler } from './back';
export { holdPage } from './hold-page';
export { accessIn, followLink } from './links';
export { goBack, navigateBack, navigateTo, route, type Route } from './route';
export { findScreen, type FoundScreen, type Screen } from './screens';
