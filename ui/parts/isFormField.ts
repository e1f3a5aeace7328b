/** Whether an event's target is an element in which the user types or chooses, so that it needs the keys itself. */
export const isFormField = (target: EventTarget | null): boolean =>
  target instanceof Element && target.closest('input, textarea, select, [contenteditable]') !== null
