import { MonitorCheck, Tv } from 'lucide-react'

/** The icon of "Send to…" ("send"), or the mark of pictures that are already on a TV ("tracked"). */
export const TvScreenIcon = ({ variant = 'send' }: { variant?: 'send' | 'tracked' }) =>
  variant === 'tracked' ? <MonitorCheck aria-hidden /> : <Tv aria-hidden />
