/**
 * What else to try if no TV was found. Null if this computer isn't a Mac. macOS only asks once whether a program may
 * reach devices in the network. If the user has refused, no TV is ever found.
 */
export const macPermissionHint = (): string | null =>
  window.hostValues?.platform === 'darwin'
    ? 'On a Mac, also allow "node" under System Settings > Privacy & Security > Local Network.'
    : null
