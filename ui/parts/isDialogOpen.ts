/** Whether a dialog of the page is open. Those that the host draws over the page pass on no keys or clicks anyway. */
export const isDialogOpen = () => document.querySelector('[aria-modal]') !== null
