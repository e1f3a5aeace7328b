import { existsSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { DesktopPaths } from '../../platform/desktop'

type Flag = 'onboarding-complete'

/** Flags are files in the data folder; only their presence counts. */
const getFlagPath = ({ userData }: DesktopPaths, name: Flag) => join(userData, name)

const hasFlag = (paths: DesktopPaths, name: Flag): boolean => existsSync(getFlagPath(paths, name))

export const writeFlag = (paths: DesktopPaths, name: Flag): void =>
  writeFileSync(getFlagPath(paths, name), '1')

export const removeFlag = (paths: DesktopPaths, name: Flag): void =>
  rmSync(getFlagPath(paths, name), { force: true })

export const isOnboardingDone = (paths: DesktopPaths): boolean => hasFlag(paths, 'onboarding-complete')
