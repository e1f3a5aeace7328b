// Orvella's extension for Claude Desktop contains a copy of this file. Orvella searches the copy for
// "CONNECTOR_VERSION = " to find out the extension's version.
export const CONNECTOR_VERSION = 2
export const MIN_CONNECTOR_VERSION = 2
