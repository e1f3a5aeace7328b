import {
  CalendarClock,
  Frame,
  GalleryHorizontalEnd,
  LayoutDashboard,
  ListOrdered,
  RefreshCw,
  Shuffle,
  SunMedium,
  Thermometer,
  type LucideIcon,
} from 'lucide-react'
import type { ScheduleAction } from '../../shared/bridge/automations'

const icons: Record<ScheduleAction['type'], LucideIcon> = {
  'set-slideshow-status': GalleryHorizontalEnd,
  'set-brightness': SunMedium,
  'set-color-temperature': Thermometer,
  'display-specific-artwork': Frame,
  'display-random-artwork': Shuffle,
  'sync-collection': RefreshCw,
  'show-scene': LayoutDashboard,
  sequence: ListOrdered,
}

export const generalAutomationIcon: LucideIcon = CalendarClock

/** Records of newer versions may know types that this one doesn't. */
export const scheduleActionIcon = (type: string): LucideIcon =>
  Object.hasOwn(icons, type) ? icons[type as ScheduleAction['type']] : generalAutomationIcon
