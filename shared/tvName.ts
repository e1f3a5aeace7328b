/** The fields of a TV's record that name the TV. */
export type NamedTv = { readonly [Field in 'customName' | 'name' | 'ip']?: string | null }

/** The name that users read: the one that they have given, or the TV's own, or its address. */
export const tvNameOf = ({ customName, name, ip }: NamedTv): string => customName || name || ip || 'TV'
