import { MonitorCheck, Tv } from 'lucide-react'

/** The icon of "Send to…" is a TV. Pictures that are already on a TV are marked with a TV with a check mark. */
export const TvScreenIcon = ({ variant = 'send' }: { variant?: 'send' | 'tracked' }) =>
  variant === 'tracked' ? <MonitorCheck aria-hidden /> : <Tv aria-hidden />
