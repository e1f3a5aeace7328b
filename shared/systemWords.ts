/** Whether this computer is a Mac. The host reads this from `process`, which the window doesn't have. */
const isMac = /^(darwin|mac)/i.test(globalThis.process?.platform ?? navigator.platform)

/**
 * The words for the user's computer and its keys, so that Windows users don't read about "this Mac" or the key ⌘. The
 * linter refuses such words in the texts of `ui/` and `host/`.
 */
export const systemWords = isMac
  ? { computer: 'Mac', ctrlKey: '⌘', altKey: '⌥' }
  : { computer: 'computer', ctrlKey: 'Ctrl', altKey: 'Alt' }
