import { createHash, generateKeyPairSync, sign, type KeyObject } from 'node:crypto'
import { startWebServer, type WebServer } from '../web/server'

export interface Release {
  version: string
  releaseNotes: string
  /** The packed application for each system and processor, such as "linux-x64". */
  files: Record<string, Buffer>
}

export interface FeedServer extends WebServer {
  /** "/update.json" of this server. */
  readonly address: string
  /** The key that its signatures fit, as PEM. */
  readonly publicKey: string
  /** May be changed while the server runs; silence and broken connections are faults of "/update.json" or "/files/*". */
  readonly behaviour: {
    release: Release | null
    /** Signs with a key that nobody knows. */
    foreignSignature: boolean
    /** Serves files that differ from what was signed, in as many bytes. */
    changedFile: boolean
  }
}

/**
 * The update feed. Its document is {update, signature}: `update` is a text of JSON with version, releaseNotes and
 * files {url, size, sha512 in hexadecimal}, and `signature` is the Ed25519 signature of exactly that text, as Base64.
 */
export async function startFeedServer(
  options: { port?: number; release?: Release } = {},
): Promise<FeedServer> {
  const own = generateKeyPairSync('ed25519')
  const behaviour = { release: options.release ?? null, foreignSignature: false, changedFile: false }

  const server = await startWebServer(({ path }) => {
    const { release, foreignSignature, changedFile } = behaviour
    if (!release) return { status: 404, body: 'Nothing released yet' }
    if (path === '/update.json') {
      return {
        body: document(
          release,
          foreignSignature ? generateKeyPairSync('ed25519').privateKey : own.privateKey,
        ),
      }
    }
    const file = release.files[path.replace('/files/', '')]
    if (!file) return { status: 404, body: 'No such file' }
    return { body: changedFile ? Buffer.from(file).fill('!', 0, 1) : file }
  }, options.port)

  const document = ({ version, releaseNotes, files }: Release, key: KeyObject) => {
    const described = Object.entries(files).map(([target, bytes]) => [
      target,
      {
        url: `${server.origin}/files/${target}`,
        size: bytes.length,
        sha512: createHash('sha512').update(bytes).digest('hex'),
      },
    ])
    const update = JSON.stringify({ version, releaseNotes, files: Object.fromEntries(described) as unknown })
    return { update, signature: sign(null, Buffer.from(update), key).toString('base64') }
  }

  return {
    ...server,
    address: `${server.origin}/update.json`,
    publicKey: own.publicKey.export({ type: 'spki', format: 'pem' }).toString(),
    behaviour,
  }
}
