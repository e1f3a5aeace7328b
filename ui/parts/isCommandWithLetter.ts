/**
 * Whether the user has pressed Ctrl or ⌘ together with this lower-case letter. On a keyboard for another script, such as
 * Arabic, `key` is a letter of that script, but `keyCode` is that of the Latin letter.
 */
export const isCommandWithLetter = (event: KeyboardEvent, letter: string): boolean =>
  (event.ctrlKey || event.metaKey) &&
  (event.key.toLowerCase() === letter || event.keyCode === letter.toUpperCase().charCodeAt(0))
