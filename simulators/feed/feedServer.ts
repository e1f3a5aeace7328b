import { createHash, generateKeyPairSync, sign, type KeyObject } from 'node:crypto'
import { startWebServer, type WebServer } from '../web/webServer'

export interface Release {
  version: string
  releaseNotes: string
  /** The packed application for each system and processor architecture, such as "linux-x64". */
  files: Record<string, Buffer>
}

export interface FeedServer extends WebServer {
  /** The address of this server's "/update.json". */
  readonly address: string
  /** The public key for the server's signatures, in PEM format. */
  readonly publicKey: string
  /**
   * The server follows changes of these settings while it is running. To simulate missing answers and broken
   * connections, use `fault`.
   */
  readonly behaviour: {
    release: Release | null
    /** If true, the server signs with another key, which the application must not accept. */
    foreignSignature: boolean
    /** If true, the files have the right length, but their content doesn't match the signed checksum. */
    changedFile: boolean
  }
}

/**
 * Simulates the server from which Orvella gets its updates. The document at `address` has two fields: `update` is a
 * JSON text with `version`, `releaseNotes` and `files` (url, size and hexadecimal sha512), and `signature` is the
 * Ed25519 signature of exactly this text, as Base64.
 */
export async function startFeedServer(initialRelease: Release | null = null): Promise<FeedServer> {
  const own = generateKeyPairSync('ed25519')
  const behaviour = { release: initialRelease, foreignSignature: false, changedFile: false }

  const server = await startWebServer(({ path }) => {
    const { release, foreignSignature, changedFile } = behaviour
    if (!release) return { status: 404, body: 'Nothing released yet' }
    if (path === '/update.json') {
      return {
        body: createSignedUpdate(
          release,
          foreignSignature ? generateKeyPairSync('ed25519').privateKey : own.privateKey,
        ),
      }
    }
    const file = release.files[path.replace('/files/', '')]
    if (!file) return { status: 404, body: 'No such file' }
    return { body: changedFile ? Buffer.from(file).fill('!', 0, 1) : file }
  })

  const createSignedUpdate = ({ version, releaseNotes, files }: Release, key: KeyObject) => {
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
