import { MonitorCheck, Tv } from 'lucide-react'

/** Beside "Send to…" a TV; on a picture that hangs there already, one with a mark. */
export const TvScreenIcon = ({ variant = 'send' }: { variant?: 'send' | 'tracked' }) =>
  variant === 'tracked' ? <MonitorCheck aria-hidden /> : <Tv aria-hidden />
