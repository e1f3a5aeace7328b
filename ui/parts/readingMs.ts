const noticingMs = 1500
/** Enough for about 110 words a minute. Many people read only half as fast as others. */
const perCharacterMs = 90

/** How long a message must stay visible, so that slow readers can also read it. */
export const readingMs = (text: string): number => noticingMs + text.length * perCharacterMs
