import { expect, test } from 'vitest'
import { emptyPageWithStylesOf, withTitleAndScripts } from './pageHtml'

const page = '<!doctype html><html><head></head><body></body></html>'

// The offer covers the top of the window, with its menu. Browsers only show it if their own language isn't English.
test.each([page, emptyPageWithStylesOf(page)])('no browser offers to translate the page %s', (html) => {
  const served = withTitleAndScripts(html, { nonce: '', title: 'Orvella', values: {} })
  expect(served).toContain('<meta name="google" content="notranslate">')
})
