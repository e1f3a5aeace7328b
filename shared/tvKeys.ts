/**
 * A TV goes by three names that look alike and must never stand for each other. As types of their own they
 * can't be mixed up; at run time each is a plain text.
 */
declare const kind: unique symbol

/** The host's key: upload ledger, tracking record, thumbnail cache, connection events. */
export type HostTvKey = string & { readonly [kind]?: 'host' }
/** The window's key of pooled TVs and wall panels. */
export type PoolTvKey = string & { readonly [kind]?: 'pool' }
/** The account's key of a TV. */
export type TvDeviceKey = string & { readonly [kind]?: 'device' }
