import { isObject, stringOrNull } from '../../../shared/jsonObject'

/** The Art Mode status that a TV has reported, as a word such as "On". "Unknown" if the answer doesn't contain it. */
export function getArtModeStatusLabel(answer: unknown): string {
  const word = findStatus(answer)
  if (word === null) return 'Unknown'
  const text = /^(on|off)$/i.test(word) ? word.toLowerCase() : word
  return text.charAt(0).toUpperCase() + text.slice(1)
}

const ownFields = ['value', 'status', 'mode', 'artmode', 'artmode_status', 'art_mode_status']

/**
 * TVs send the status in different fields. Some put it into `data`, which is an object, an object as JSON text, or only
 * the status.
 */
function findStatus(answer: unknown): string | null {
  const data = isObject(answer) ? answer.data : null
  return (
    firstNonBlankText(answer, ownFields) ??
    firstNonBlankText(data, ['value', 'status']) ??
    (typeof data === 'string' ? statusFromJsonOrText(data) : null)
  )
}

function statusFromJsonOrText(data: string): string | null {
  try {
    return firstNonBlankText(JSON.parse(data), ['value', 'status', 'mode'])
  } catch {
    return data.trim() || null
  }
}

/** The first of these fields with a text that isn't blank. */
function firstNonBlankText(record: unknown, fields: readonly string[]): string | null {
  if (!isObject(record)) return null
  const texts = fields.map((field) => stringOrNull(record[field])?.trim())
  return texts.find(Boolean) ?? null
}
