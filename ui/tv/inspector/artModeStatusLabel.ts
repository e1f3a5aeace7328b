type Answer = Readonly<Record<string, unknown>>

const asAnswer = (value: unknown) => (typeof value === 'object' ? (value as Answer | null) : null)
const names = ['value', 'status', 'mode', 'artmode', 'artmode_status', 'art_mode_status']

/** The Art Mode status as a text such as "On". TVs answer in many different forms. */
export function getArtModeStatusLabel(answer: unknown): string {
  const status = asAnswer(answer)
  const data = asAnswer(status?.data)
  const candidates = [...names.map((name) => status?.[name]), data?.value, data?.status]
  if (typeof status?.data === 'string') candidates.push(...wordsIn(status.data))

  const word = candidates.find((value): value is string => typeof value === 'string' && value.trim() !== '')
  if (!word) return 'Unknown'
  const text = word.trim()
  const known = text.toLowerCase()
  if (known === 'on') return 'On'
  if (known === 'off') return 'Off'
  return text.charAt(0).toUpperCase() + text.slice(1)
}

function wordsIn(data: string): unknown[] {
  try {
    const parsed = asAnswer(JSON.parse(data))
    return [parsed?.value, parsed?.status, parsed?.mode]
  } catch {
    return [data]
  }
}
