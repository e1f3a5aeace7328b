import { stringOrNull } from './jsonObject'

/** The fields of a TV's record that can be shown as its name. */
export type NamedTv = { readonly [Field in 'customName' | 'name' | 'deviceName']?: unknown } & {
  readonly ip?: string | null
}

/** The name that the user has given to the TV, or the TV's own name. Null if it has neither. */
export const tvNameOrNull = ({ customName, name, deviceName }: NamedTv): string | null =>
  stringOrNull(customName || name || deviceName) || null

/** The name that users read. A TV without a name is called by its address. */
export const tvNameOf = (tv: NamedTv): string => tvNameOrNull(tv) || tv.ip || 'TV'
