export const isDialogOpen = () => document.querySelector('[aria-modal]') !== null
