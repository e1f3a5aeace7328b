/**
 * The names under which macOS lists Orvella in each section. "Terminal" isn't listed under "Local Network", because
 * macOS always lets it use the network.
 */
const programs = { 'Local Network': '"node"', 'Files & Folders': '"node" and "Terminal"' }

/**
 * What else to try if no TV or no photo was found. Null if this computer isn't a Mac. macOS only asks once whether a
 * program may use the local network or a folder. If the user has refused, nothing is ever found there.
 */
export const macPermissionHint = (section: keyof typeof programs): string | null =>
  window.hostValues?.platform === 'darwin'
    ? `On a Mac, also allow ${programs[section]} under System Settings > Privacy & Security > ${section}.`
    : null
