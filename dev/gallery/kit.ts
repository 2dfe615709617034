import { handleBackButton } from '@/app/navigation';
import { confirmDialog } from '@/app/notices';
import { applyAccentColor, applyAppearance } from '@/app/settings';
import { shrinkPhotoForOutbox } from '@/data/offline/photo';
import { downscaleImage } from '@/platform/picture';

/** Functions without a button on the page, for the browser's console and for the journeys. */
export const kit = {
  applyAccentColor,
  applyAppearance,
  confirmDialog,
  downscaleImage,
  handleBackButton,
  shrinkPhotoForOutbox,
};
export type Kit = typeof kit;
