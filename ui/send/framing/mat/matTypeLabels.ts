/*
 * Gives the preset list a readable name for each mat type.
 */
import type { MatType } from '../../../../shared/bridge/pictures'

export const matTypeLabels: Record<MatType, string> = { bevel: 'Bevel', shadowbox: 'Shadow Box' }
