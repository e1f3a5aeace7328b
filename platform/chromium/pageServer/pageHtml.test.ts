import { expect, test } from 'vitest'
import { emptyPageWithStylesOf, withTitleAndScripts } from './pageHtml'

const page = '<!doctype html><html><head></head><body></body></html>'

// Browsers in other languages offer to translate English pages. This offer would cover the top of the window, with its
// menu.
test.each([page, emptyPageWithStylesOf(page)])('no browser offers to translate the page %s', (html) => {
  const served = withTitleAndScripts(html, { nonce: '', title: 'Orvella', values: {} })
  expect(served).toContain('<meta name="google" content="notranslate">')
})
