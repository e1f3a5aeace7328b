// Claude Desktop's extension contains a copy of this file. Orvella searches its text for this line to find out the
// version.
export const CONNECTOR_VERSION = 2
export const MIN_CONNECTOR_VERSION = 2
