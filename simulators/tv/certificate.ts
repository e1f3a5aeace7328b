/*
 * Builds an X.509 certificate by hand and returns it with its private key, both as PEM texts.
 * Nested `encodeDer` calls assemble it from the inside out. The signature covers the encoded
 * content, so that must be complete before signing.
 */
import { generateKeyPairSync, sign } from 'node:crypto'

const ECDSA_WITH_SHA256 = Buffer.from('300a06082a8648ce3d040302', 'hex')
const COMMON_NAME = Buffer.from('0603550403', 'hex')

const SEQUENCE = 0x30
const SET = 0x31

/** Encodes a value in DER, the format of certificates: its type, its length and its content. */
function encodeDer(type: number, ...content: Uint8Array[]) {
  const body = Buffer.concat(content)
  // Lengths below 128 fit into one byte. Otherwise the first byte tells how many length bytes
  // follow: 300 bytes give 82 01 2c. Two length bytes are the maximum here, so content must stay
  // below 65536 bytes.
  const length =
    body.length < 0x80
      ? [body.length]
      : body.length < 0x100
        ? [0x81, body.length]
        : [0x82, body.length >> 8, body.length & 0xff]
  return Buffer.concat([Buffer.from([type, ...length]), body])
}

/** Creates a key and a self-signed certificate, like those that TVs use. */
export function selfSignedCertificate(name: string) {
  const { publicKey, privateKey } = generateKeyPairSync('ec', { namedCurve: 'prime256v1' })
  const owner = encodeDer(
    SEQUENCE,
    encodeDer(SET, encodeDer(SEQUENCE, COMMON_NAME, encodeDer(0x0c, Buffer.from(name)))),
  )
  const validity = encodeDer(
    SEQUENCE,
    encodeDer(0x17, Buffer.from('200101000000Z')),
    encodeDer(0x17, Buffer.from('491231235959Z')),
  )
  const content = encodeDer(
    SEQUENCE,
    encodeDer(0x02, Buffer.from([1])),
    ECDSA_WITH_SHA256,
    owner,
    validity,
    owner,
    publicKey.export({ type: 'spki', format: 'der' }),
  )
  // A DER bit string starts with the number of unused bits in its last byte, here 0.
  const signature = Buffer.concat([Buffer.from([0]), sign('sha256', content, privateKey)])
  const certificate = encodeDer(SEQUENCE, content, ECDSA_WITH_SHA256, encodeDer(0x03, signature))
  return {
    key: privateKey.export({ type: 'pkcs8', format: 'pem' }),
    cert: `-----BEGIN CERTIFICATE-----\n${certificate.toString('base64')}\n-----END CERTIFICATE-----\n`,
  }
}
