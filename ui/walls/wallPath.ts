import type { Wall } from '../../shared/bridge/settings'

export const wallPath = ({ id }: Pick<Wall, 'id'>): string => `/walls/${encodeURIComponent(id)}`
