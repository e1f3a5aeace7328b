/** The host's refusal of what it can't begin: nothing of it has reached a TV. */
export const NOT_CONNECTED = 'Not connected to TV'
