import { expect, test } from 'vitest'
import { orientationSettingOf, withOrientationOverride } from './tvOrientation'

const tv = { ip: '10.0.0.1' }

test('a chosen orientation keeps the reported one, and "auto" returns to it', () => {
  const chosen = withOrientationOverride({ ...tv, orientation: 'portrait' }, 'landscape')
  expect(chosen).toEqual({
    ...tv,
    reportedOrientation: 'portrait',
    orientationOverride: 'landscape',
    orientation: 'landscape',
  })
  expect(orientationSettingOf(chosen)).toBe('landscape')
  expect(withOrientationOverride(chosen, 'auto')).toEqual({
    ...tv,
    reportedOrientation: 'portrait',
    orientationOverride: null,
    orientation: 'portrait',
  })
  expect(withOrientationOverride(tv, 'auto').orientation).toBeNull()
})
