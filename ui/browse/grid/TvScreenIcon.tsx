import { MonitorCheck, Tv } from 'lucide-react'

/** A TV for "Send to…", and a TV with a check mark for pictures that are already on one. */
export const TvScreenIcon = ({ variant = 'send' }: { variant?: 'send' | 'tracked' }) =>
  variant === 'tracked' ? <MonitorCheck aria-hidden /> : <Tv aria-hidden />
