/**
 * The words for the user's computer and its keys, so that nobody on Windows reads about "this Mac" or the key ⌘. The
 * linter refuses texts that contain these words themselves.
 */
export const systemWordsOn = (platform: string) =>
  /^(darwin|mac)/i.test(platform)
    ? { computer: 'Mac', ctrlKey: '⌘', altKey: '⌥' }
    : { computer: 'computer', ctrlKey: 'Ctrl', altKey: 'Alt' }
