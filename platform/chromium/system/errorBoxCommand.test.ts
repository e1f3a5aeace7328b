/*
 * Checks the commands for an error message without running them: the choice among Linux programs,
 * and the quoting for PowerShell.
 */
import { describe, expect, it } from 'vitest'
import { errorBoxCommand } from './errorBoxCommand'

describe('errorBoxCommand', () => {
  it('uses the first installed program on Linux, or returns null', () => {
    const box = (...there: string[]) =>
      errorBoxCommand('linux', 'No', 'window', (name) => there.includes(name))
    // `kdialog` wins although `xmessage` is named first, because the function's own order decides.
    expect(box('xmessage', 'kdialog')).toEqual(['kdialog', ['--title', 'No', '--error', 'window']])
    expect(box()).toBeNull()
  })

  it('can’t run commands from its text', () => {
    const [, args] = errorBoxCommand('win32', 'No', "It's ’; calc; '")!
    const script = Buffer.from(args.at(-1)!, 'base64').toString('utf16le')
    expect(script).toContain("Show('It''s ’’; calc; ''', 'No', ")
  })
})
