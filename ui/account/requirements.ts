/** Checks only whether the text looks like an email address. The confirmation email shows whether it exists. */
export const isEmailAddress = (text: string): boolean => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text)

const shortestPassword = 6

const isSameAddress = (one: string, other: string | null | undefined) =>
  one.toLowerCase() === other?.toLowerCase()

export function checkNewEmail(email: string, confirmation: string, current: string | null | undefined) {
  const isValid = isEmailAddress(email)
  const isDifferent = isValid && !isSameAddress(email, current)
  const isConfirmed = confirmation !== '' && isSameAddress(confirmation, email)
  return { isValid, isDifferent, isConfirmed, isReady: isValid && isDifferent && isConfirmed }
}

/** Checks a new password. `current` is null if the account has no password yet. */
export function checkNewPassword(password: string, confirmation: string, current: string | null) {
  const isLong = password.length >= shortestPassword
  const isDifferent = isLong && password !== current
  const isConfirmed = confirmation !== '' && confirmation === password
  const isReady = isLong && isConfirmed && (current === null || (current !== '' && isDifferent))
  return { isLong, isDifferent, isConfirmed, isReady }
}
