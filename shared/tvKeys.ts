/**
 * A TV has three keys that look alike but must not be mixed up. Each has a type of its own, so that the compiler finds
 * mistakes. At run time, all three are strings.
 */
declare const kind: unique symbol

/** The host's key of a TV, in the upload ledger, the record of sent art, the thumbnail cache and connection events. */
export type HostTvKey = string & { readonly [kind]?: 'host' }
/** The window's key of a TV, in the connection pool and on walls. */
export type PoolTvKey = string & { readonly [kind]?: 'pool' }
/** The account's key of a TV. */
export type TvDeviceKey = string & { readonly [kind]?: 'device' }
