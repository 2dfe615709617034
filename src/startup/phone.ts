/*
 * Ties the phone's back button and incoming links to the app's navigation, which also gets the
 * handler for sign-in links.
 */
import { followLink, pressBack } from '@/app/navigation';
import { followSignInLink } from '@/data/account';
import { onBackButton, onLink } from '@/platform/lifecycle';

export const followBackButton = () => onBackButton(pressBack);

export const followLinks = () => onLink((link) => followLink(link, followSignInLink));
