// Orvella finds out how old the copy in Claude Desktop's extension is by searching its text for the first number.
export const CONNECTOR_VERSION = 2
export const MIN_CONNECTOR_VERSION = 2
