/** An event on a TV's connection. `payload` has the bytes of a message, of which only a summary is stored. */
export type DiagnosticEntry = { phase: string; payload?: Uint8Array; [field: string]: unknown }

/**
 * Records what happens on a TV's connection, for error reports. Its methods must not throw, because that would break
 * the recorded work.
 */
export interface ConnectionRecorder {
  recordSlideshow(entry: DiagnosticEntry): void
  recordThumbnail(entry: DiagnosticEntry): void
  recordMessage(entry: DiagnosticEntry): void
}
