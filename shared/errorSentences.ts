/** The texts of Node.js, sharp and Windows for a full disk. Errors of sharp have only a text, and no code. */
const diskIsFull = /no space left on device|not enough space on the disk|disk quota exceeded/i

export const isAboutFullDisk = (errorText: string): boolean => diskIsFull.test(errorText)

/**
 * The first pattern that matches an error's text decides which sentence the user sees. Error codes can't replace the
 * patterns, because syncs, automations and scenes store or report only the texts of failures. Code that decides what to
 * do after an error must compare codes (`errorCodes.ts`), not texts.
 */
const sentences: Array<[pattern: RegExp, sentence: string]> = [
  [diskIsFull, 'Your disk is full. Free up some space, then try again.'],
  [
    /exceeds pixel limit|too large to open/i,
    'This image is too large to open. Orvella supports images up to 10,000 × 10,000 pixels.',
  ],
  [
    // macOS asks the user whether Orvella may use folders such as Downloads. Some virus scanners protect folders, too.
    /^(EACCES|EPERM)\b/,
    "Your system doesn't let Orvella use this folder. Allow it in the system's privacy settings, or use another folder.",
  ],
  [/^ENOENT\b|Input file is missing/i, 'A file is no longer where it was.'],
  [/unsupported image format/i, "Orvella can't open this file as a picture."],
  [
    // The second text is that of `NOT_CONNECTED_MESSAGE`. It occurs if the connection is lost, for example because the
    // TV was unplugged.
    /TV is not reachable|Not connected to TV/i,
    "Your TV isn't reachable right now. Make sure it's on and connected to the same network, then try again.",
  ],
  [
    /Transfer to \S+ (failed|timed out)|Connection to \S+ closed before|Invalid upload address|Upload timeout/i,
    "The TV didn't take the picture.",
  ],
  [
    // The texts of `TvRefusalError`.
    /^TV (error code: |returned an error$)/,
    "The TV refused this. Make sure it's in Art Mode, then try again.",
  ],
  [
    /Could not authorize the TV connection/i,
    "Orvella couldn't connect to your TV right now. Try waking the TV and reconnecting, then try again.",
  ],
  [/Set a primary TV before (running|using)/i, 'Choose a primary TV before trying that.'],
  [/Sign in to use automations/i, 'Sign in to use automations.'],
  [
    /row-level security|permission denied for/i,
    "Your Orvella account doesn't have access to this collection.",
  ],
]

/** The sentence that users read instead of an error's own text. Undefined if they can read the text itself. */
export const sentenceForError = (errorText: string): string | undefined =>
  sentences.find(([pattern]) => pattern.test(errorText))?.[1]
