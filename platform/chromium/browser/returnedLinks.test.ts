import { expect, it } from 'vitest'
import { ReturnedLinks } from './returnedLinks'

it('a link that macOS returns to Orvella is recognised for a few seconds', () => {
  let clock = 0
  const hasReturned = (platform: 'darwin' | 'linux', passedMs: number) => {
    const links = new ReturnedLinks(platform, () => clock)
    links.recordPassedToSystem('https://example.org/')
    clock += passedMs
    return ['https://example.org/', 'https://example.org/other'].map((link) => links.wasSentBackByMacOS(link))
  }
  expect(hasReturned('darwin', 1000)).toEqual([true, false])
  expect(hasReturned('darwin', 6000)).toEqual([false, false])
  // Only macOS returns links to Orvella by mistake. On Linux, the user has simply clicked the link again.
  expect(hasReturned('linux', 1000)).toEqual([false, false])
})
