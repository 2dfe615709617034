import type { SheetTable } from '@/components/ui/sheets.svelte';

/** The sheets that can be opened over the foods screen. */
export const SHEETS = {
  menu: () => import('./menu/MenuSheet.svelte'),
  amount: () => import('./amount/AmountSheet.svelte'),
  detail: () => import('./detail/DetailSheet.svelte'),
  scanner: () => import('./scan/ScanSheet.svelte'),
  parts: () => import('./parts/PartsSheet.svelte'),
  amounts: () => import('./amounts/AmountsSheet.svelte'),
} satisfies SheetTable;
