/**
 * Checks only whether the text looks like an email address. The server checks whether the address exists, by sending a
 * confirmation email.
 */
export const isEmailAddress = (text: string): boolean => /^[^\s@]+@[^\s@]+\.[^\s@]+$/.test(text)

/** The account server refuses passwords with fewer characters. */
export const minPasswordLength = 6

const isSameAddress = (one: string, other: string | null | undefined) =>
  one.toLowerCase() === other?.toLowerCase()

export function rulesMetByNewEmail(
  email: string,
  confirmation: string,
  currentEmail: string | null | undefined,
) {
  const isValid = isEmailAddress(email)
  const isDifferent = isValid && !isSameAddress(email, currentEmail)
  const isConfirmed = confirmation !== '' && isSameAddress(confirmation, email)
  return { isValid, isDifferent, isConfirmed, isReady: isValid && isDifferent && isConfirmed }
}

/** Returns which rules a new password meets. `currentPassword` is null if the account has no password yet. */
export function rulesMetByNewPassword(
  password: string,
  confirmation: string,
  currentPassword: string | null,
) {
  const isLong = password.length >= minPasswordLength
  const isDifferent = isLong && password !== currentPassword
  const isConfirmed = confirmation !== '' && confirmation === password
  const isReady =
    isLong && isConfirmed && (currentPassword === null || (currentPassword !== '' && isDifferent))
  return { isLong, isDifferent, isConfirmed, isReady }
}
