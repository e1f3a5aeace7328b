import { verify } from 'node:crypto'
import type { UpdateDescription } from '../updater'

export interface UpdateFile {
  url: string
  size: number
  /** In hexadecimal digits. */
  sha512: string
}

export interface Release extends UpdateDescription {
  /** The release's file for this system. Null if the release has none. */
  file: UpdateFile | null
}

/** Reads the latest release. Rejects if it isn't signed by Orvella's developers. */
export async function readLatestRelease(
  { address, publicKey, timeoutMs }: { address: string; publicKey: string; timeoutMs: number },
  system: string,
): Promise<Release> {
  const { update, signature } = await fetchFeed(address, timeoutMs)
  if (!verify(null, Buffer.from(update), publicKey, Buffer.from(signature, 'base64'))) {
    throw new Error("The update wasn't signed by Orvella's makers, so it is left alone.")
  }
  const { version, releaseNotes, files } = JSON.parse(update) as {
    version: string
    releaseNotes: string
    files: Record<string, UpdateFile>
  }
  return { version, releaseNotes, file: files[system] ?? null }
}

async function fetchFeed(address: string, timeoutMs: number): Promise<{ update: string; signature: string }> {
  try {
    const answer = await fetch(address, { signal: AbortSignal.timeout(timeoutMs) })
    if (!answer.ok) throw new Error(`Status ${answer.status}`)
    const { update, signature } = (await answer.json()) as Record<string, unknown>
    return { update: String(update), signature: String(signature) }
  } catch (cause) {
    throw new Error("Orvella couldn't ask for updates. Check your connection and try again.", { cause })
  }
}

/** Compares version numbers part by part, so that 1.0.100 is higher than 1.0.80. */
export function isNewerVersion(version: string, than: string): boolean {
  const [left, right] = [version, than].map((text) => text.split('.').map(Number))
  for (let i = 0; i < Math.max(left!.length, right!.length); i++) {
    const difference = (left![i] ?? 0) - (right![i] ?? 0)
    if (difference !== 0) return difference > 0
  }
  return false
}
