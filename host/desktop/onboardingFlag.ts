import { existsSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { DesktopPaths } from '../../platform/desktop'

/** The user has finished the onboarding if this file exists. Its content doesn't matter. */
const flagPath = ({ userData }: DesktopPaths) => join(userData, 'onboarding-complete')

export const isOnboardingDone = (paths: DesktopPaths): boolean => existsSync(flagPath(paths))
export const markOnboardingDone = (paths: DesktopPaths): void => writeFileSync(flagPath(paths), '1')
export const markOnboardingNotDone = (paths: DesktopPaths): void => rmSync(flagPath(paths), { force: true })
