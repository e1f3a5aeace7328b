import type { ComponentProps } from 'react'
import { Cable, Hourglass } from 'lucide-react'
import { Button } from '../../parts/Button'
import type { TvAvailability } from './tvAvailability'

interface ConnectButtonProps extends Pick<
  ComponentProps<typeof Button>,
  'small' | 'variant' | 'disabled' | 'onClick'
> {
  availability: TvAvailability
}

/**
 * A "Connect" button. While Orvella connects to the TV or waits until the user allows this on the TV, the button says
 * so instead and ignores clicks.
 */
export function ConnectButton({ availability, small, ...connect }: ConnectButtonProps) {
  if (availability === 'connecting') {
    return (
      <Button small={small} busy>
        Connecting
      </Button>
    )
  }
  if (availability === 'awaiting') {
    return (
      <Button small={small} disabled icon={<Hourglass />}>
        Awaiting
      </Button>
    )
  }
  return (
    <Button small={small} icon={<Cable />} {...connect}>
      Connect
    </Button>
  )
}
