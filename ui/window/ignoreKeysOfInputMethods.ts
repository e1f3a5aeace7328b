/**
 * Makes the page ignore the keys that a user presses while composing a Japanese, Chinese or Korean word. They belong to
 * the input method: Enter accepts the word, and Escape cancels it. On macOS, the page would otherwise also submit the
 * text or close the dialog.
 */
export function ignoreKeysOfInputMethods(): void {
  window.addEventListener('keydown', ignoreIfComposing, true)
}

function ignoreIfComposing(event: KeyboardEvent): void {
  if (event.isComposing) event.stopImmediatePropagation()
}
