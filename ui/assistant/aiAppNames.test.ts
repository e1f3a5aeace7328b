// @vitest-environment jsdom
import { expect, test } from 'vitest'
import { aiAppNameAtSentenceStart } from './aiAppNames'

test.each([
  ['Claude-Code', 'Claude Code'],
  ['claude-code-preview', 'Claude'],
  ['local-agent-mode-orvella', 'Claude'],
  ['cursor-vscode', 'Cursor'],
  ['Visual Studio Code - Insiders', 'VS Code'],
  ['zed-editor', 'Zed'],
  ['zed', 'Zed'],
  ['zedd', 'An AI agent'],
  ['amazed', 'An AI agent'],
  ['openai-mcp', 'ChatGPT'],
  ['codex-mcp-client', 'Codex'],
  [null, 'An AI agent'],
])('the client "%s" is displayed as %s', (clientName, app) => {
  expect(aiAppNameAtSentenceStart(clientName, { storeBuild: false })).toBe(app)
})

test('store builds call Codex "ChatGPT"', () => {
  expect(aiAppNameAtSentenceStart('codex-mcp-client', { storeBuild: true })).toBe('ChatGPT')
})
