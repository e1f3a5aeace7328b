import { expect, test } from 'vitest'
import { withReportedOrientation, orientationSettingOf, withChosenOrientation } from './tvOrientation'

const tv = { ip: '10.0.0.1' }

test('a reported orientation applies to the art, unless the user has chosen one', () => {
  expect(withReportedOrientation(tv, 'portrait')).toEqual({
    ...tv,
    reportedOrientation: 'portrait',
    orientation: 'portrait',
  })
  const chosen = { ...tv, orientation: 'landscape', orientationOverride: 'landscape' } as const
  const reported = withReportedOrientation(chosen, 'portrait')
  expect(reported).toEqual({ ...chosen, reportedOrientation: 'portrait' })
  expect(withReportedOrientation(reported, 'portrait')).toBeNull()
  expect(withReportedOrientation(tv, 'upside down')).toBeNull()
})

test('a chosen orientation keeps the reported one, and "auto" returns to it', () => {
  const chosen = withChosenOrientation({ ...tv, orientation: 'portrait' }, 'landscape')
  expect(chosen).toEqual({
    ...tv,
    reportedOrientation: 'portrait',
    orientationOverride: 'landscape',
    orientation: 'landscape',
  })
  expect(orientationSettingOf(chosen)).toBe('landscape')
  expect(withChosenOrientation(chosen, 'auto')).toEqual({
    ...tv,
    reportedOrientation: 'portrait',
    orientation: 'portrait',
  })
  expect(withChosenOrientation(tv, 'auto')).toEqual(tv)
})
