/**
 * Whether the page shows a dialog. Dialogs that the host draws over the page don't count: the page gets no keys or
 * clicks while one of them is open.
 */
export const isDialogOpen = () => document.querySelector('[aria-modal]') !== null
