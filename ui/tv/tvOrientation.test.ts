import { expect, test } from 'vitest'
import { applyReportedOrientation, orientationSettingOf, withOrientationOverride } from './tvOrientation'

const tv = { ip: '10.0.0.1' }

test('a reported orientation applies to the art, unless the user has chosen one', () => {
  expect(applyReportedOrientation(tv, 'portrait')).toEqual({
    ...tv,
    reportedOrientation: 'portrait',
    orientation: 'portrait',
  })
  const chosen = { ...tv, orientation: 'landscape', orientationOverride: 'landscape' } as const
  const reported = applyReportedOrientation(chosen, 'portrait')
  expect(reported).toEqual({ ...chosen, reportedOrientation: 'portrait' })
  expect(applyReportedOrientation(reported, 'portrait')).toBeNull()
  expect(applyReportedOrientation(tv, 'upside down')).toBeNull()
})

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
    orientation: 'portrait',
  })
  expect(withOrientationOverride(tv, 'auto')).toEqual(tv)
})
