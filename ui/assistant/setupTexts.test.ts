import { execFileSync } from 'node:child_process'
import { expect, test } from 'vitest'
import { claudeCodeCommand, cursorInstallLink, setupJson, vsCodeInstallLink } from './setupTexts'

const plain = { command: '/data/launcher', args: [], env: {} }
const awkward = {
  command: '/Users/Łucja $HOME/my "own" `data`\\launcher',
  args: ['/c', 'two words'],
  env: { MODE: '1', FOLDER: '/a b/$HOME' },
}

test.runIf(process.platform !== 'win32')(
  'the command for Claude Code passes special characters on unchanged',
  () => {
    expect(claudeCodeCommand(plain)).toBe('claude mcp add --scope user orvella -- "/data/launcher"')
    const standIn = `claude() { printf '%s\\0' "$@"; }; ${claudeCodeCommand(awkward)}`
    const words = execFileSync('/bin/sh', ['-c', standIn], { encoding: 'utf8' }).split('\0').slice(0, -1)
    expect(words).toEqual([
      ...['mcp', 'add', '--scope', 'user', 'orvella'],
      ...['--env', 'MODE=1', '--env', 'FOLDER=/a b/$HOME', '--'],
      ...[awkward.command, ...awkward.args],
    ])
  },
)

test('all apps get the same configuration for Orvella', () => {
  expect(JSON.parse(setupJson(plain))).toEqual({ mcpServers: { orvella: { command: '/data/launcher' } } })
  const { orvella } = JSON.parse(setupJson(awkward)).mcpServers
  expect(orvella).toEqual(awkward)

  const { protocol, host, searchParams } = new URL(cursorInstallLink(awkward))
  expect([protocol, host, searchParams.get('name')]).toEqual([
    'cursor:',
    'anysphere.cursor-deeplink',
    'orvella',
  ])
  expect(JSON.parse(Buffer.from(searchParams.get('config')!, 'base64').toString())).toEqual(orvella)
  expect(JSON.parse(decodeURIComponent(vsCodeInstallLink(awkward).split('?')[1]!))).toEqual({
    name: 'orvella',
    ...orvella,
  })
})
