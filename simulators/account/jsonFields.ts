import type { JsonObject } from './accountState'

export const isJsonObject = (value: unknown): value is JsonObject =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

export const objectOrEmpty = (value: unknown): JsonObject => (isJsonObject(value) ? value : {})

export const objectsIn = (value: unknown): JsonObject[] =>
  Array.isArray(value) ? value.filter(isJsonObject) : []

/** A text or number as a string. Null for anything else, and for an empty string. */
export const textOrNumberAsString = (value: unknown): string | null =>
  (typeof value === 'string' && value !== '') || typeof value === 'number' ? String(value) : null
