import { handleBackButton } from '@/app/navigation';
import { confirmDialog } from '@/app/notices';
import { applyAccentColor, applyAppearance } from '@/app/settings';

/** What no button of the page does, for the browser's console and for the journeys. */
export const kit = { applyAccentColor, applyAppearance, confirmDialog, handleBackButton };
export type Kit = typeof kit;
