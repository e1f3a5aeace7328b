import { Component, type ReactNode } from 'react'
import { TriangleAlert } from 'lucide-react'
import { Button } from '../parts/Button'
import { EmptyState } from '../parts/EmptyState'

interface ScreenGuardProps {
  part?: 'screen' | 'sidebar' | 'title bar'
  /** Going elsewhere leaves the failure behind. */
  place?: string
  children: ReactNode
}

/** A part of the window that fails takes neither the others nor the way out of it along. */
export class ScreenGuard extends Component<ScreenGuardProps, { failedAt: string | null }> {
  override state = { failedAt: null }

  static getDerivedStateFromProps(
    { place = '' }: ScreenGuardProps,
    { failedAt }: { failedAt: string | null },
  ) {
    return failedAt !== null && failedAt !== place ? { failedAt: null } : null
  }

  override componentDidCatch(error: unknown) {
    const { part = 'screen', place = '' } = this.props
    console.error(`A ${part} failed:`, error)
    this.setState({ failedAt: place })
  }

  override render() {
    const { part = 'screen', children } = this.props
    if (this.state.failedAt === null) return children
    const again = <Button onClick={() => this.setState({ failedAt: null })}>Try Again</Button>
    if (part === 'title bar') return again
    return (
      <EmptyState
        icon={<TriangleAlert />}
        title={`${part === 'screen' ? 'This' : 'The'} ${part} ran into a problem`}
        action={again}
      >
        The rest of Orvella still works.
      </EmptyState>
    )
  }
}
