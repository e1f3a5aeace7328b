import type { Orientation } from '../../shared/bridge/pictures'
import { tvDisplayName, type WindowTv } from '../window/savedTvs'

export const orientationText = (orientation: Orientation): string =>
  orientation === 'landscape' ? 'Landscape (3840x2160)' : 'Portrait (2160x3840)'

/** Shortens a long path to its last two folders. */
export function folderText(path: string | null): string {
  if (!path) return 'Default'
  const parts = path.split(/[/\\]/)
  return parts.length > 3 ? `~/${parts.slice(-2).join('/')}` : path
}

export function tvsText(tvs: readonly WindowTv[]): string {
  if (tvs.length === 0) return 'None added'
  return `${tvs.length} ${tvs.length === 1 ? 'TV' : 'TVs'} — ${tvs.map(tvDisplayName).join(', ')}`
}
