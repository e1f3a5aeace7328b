import { execFile } from 'node:child_process'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import type { Desktop } from '../../platform/desktop'
import type { AuthCallbackPayload } from '../../shared/bridge/account'
import { jsonErrorMessageWithoutContent } from '../storage/toLoggable'
import { AUTH_CALLBACK_SCHEME } from './signInLinks'

const PROGRAM = join('OrvellaNativeAuth.app', 'Contents', 'MacOS', 'OrvellaNativeAuth')

export interface NativeAuthOptions {
  /** True for a browser session that shares no cookies with the user's browser. */
  ephemeral?: boolean
}

/** The native program's result: a callback address, or the data of "Sign in with Apple". */
export type NativeAuthResult = AuthCallbackPayload & { ok: true }

/** Starts the native macOS program that shows the system's own sign-in sheet. */
export class MacNativeAuthService {
  constructor(private readonly desktop: Pick<Desktop, 'buildKind' | 'paths'>) {}

  /** Opens a sign-in page, and resolves when the user has signed in. Throws if they cancel. */
  private startWebAuthentication(
    authUrl: string,
    callbackScheme: string = AUTH_CALLBACK_SCHEME,
    { ephemeral = false }: NativeAuthOptions = {},
  ): Promise<NativeAuthResult> {
    const flags = ['--mode', 'web', '--url', authUrl, '--callback-scheme', callbackScheme]
    return this.runHelper(ephemeral ? [...flags, '--ephemeral'] : flags)
  }

  /** Opens the sign-in page at `authUrl`. Without `authUrl`, uses the system's own "Sign in with Apple" instead. */
  signInWithApple(authUrl?: string, callbackScheme?: string, options?: NativeAuthOptions) {
    return authUrl
      ? this.startWebAuthentication(authUrl, callbackScheme, options)
      : this.runHelper(['--mode', 'apple'])
  }

  signInWithGoogle(authUrl: string, callbackScheme?: string, options?: NativeAuthOptions) {
    return this.startWebAuthentication(authUrl, callbackScheme, options)
  }

  private async runHelper(flags: string[]): Promise<NativeAuthResult> {
    const program = this.findProgram()
    if (!program) {
      throw new Error(
        'Native macOS authentication is unavailable. Rebuild the macOS app bundle and try again.',
      )
    }
    const { output, errorOutput, failure } = await runProgram(program, flags)
    if (!output) throw new Error(errorOutput || failure || 'Native auth helper returned no output.')
    const result = parseOutput(output)
    // The output says whether the sign-in succeeded, so the exit code doesn't matter.
    if (result.ok === true) return result as NativeAuthResult
    const reason = typeof result.error === 'string' && result.error
    throw new Error(reason || errorOutput || failure || 'Native authentication failed.')
  }

  private findProgram(): string | null {
    const { buildKind, paths } = this.desktop
    const places = [join(paths.app, 'bin', PROGRAM)]
    if (buildKind === 'source') places.push(join(paths.app, 'native-auth', PROGRAM))
    return places.find((place) => existsSync(place)) ?? null
  }
}

function runProgram(program: string, flags: string[]) {
  return new Promise<{ output: string; errorOutput: string; failure: string }>((resolve) => {
    execFile(program, flags, { encoding: 'utf8' }, (error, stdout, stderr) =>
      resolve({ output: stdout.trim(), errorOutput: stderr.trim(), failure: error?.message ?? '' }),
    )
  })
}

function parseOutput(output: string): Record<string, unknown> {
  try {
    return { ...(JSON.parse(output) as object | null) }
  } catch (error) {
    throw new Error(`Failed to parse native auth helper output: ${jsonErrorMessageWithoutContent(error)}`)
  }
}
