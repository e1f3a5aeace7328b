import { expect, it } from 'vitest'
import { decodeHtmlEntities } from './htmlEntities'

it.each([
  ['Bob & Sons', 'Bob & Sons'],
  ['Bob &amp; Sons&apos; &lt;&quot;TV&quot;&gt;', 'Bob & Sons\' <"TV">'],
  ['&AMP; &#X41; &#x1F5BC;', '& A 🖼'],
  ['&amp;lt; &#38;gt;', '&lt; &gt;'],
  ['&#65; &#12ab;', 'A \f'],
  [
    '&#ab; &#x110000; &#1114112; &#99999999999999999999; &nbsp; &#x;',
    '&#ab; &#x110000; &#1114112; &#99999999999999999999; &nbsp; &#x;',
  ],
])('decodes %s', (text, decoded) => {
  expect(decodeHtmlEntities(text)).toBe(decoded)
})
