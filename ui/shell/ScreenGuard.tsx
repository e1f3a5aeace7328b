import { Component, type ReactNode } from 'react'
import { TriangleAlert } from 'lucide-react'
import { Button } from '../parts/Button'
import { EmptyState } from '../parts/EmptyState'

interface ScreenGuardProps {
  /** Going elsewhere leaves the failure behind. */
  place: string
  children: ReactNode
}

/** A screen that fails takes neither the window nor the way out of it along. */
export class ScreenGuard extends Component<ScreenGuardProps, { failedAt: string | null }> {
  override state = { failedAt: null }

  static getDerivedStateFromProps({ place }: ScreenGuardProps, { failedAt }: { failedAt: string | null }) {
    return failedAt !== null && failedAt !== place ? { failedAt: null } : null
  }

  override componentDidCatch(error: unknown) {
    console.error('A screen failed:', error)
    this.setState({ failedAt: this.props.place })
  }

  override render() {
    if (this.state.failedAt === null) return this.props.children
    return (
      <EmptyState
        icon={<TriangleAlert />}
        title="This screen ran into a problem"
        action={<Button onClick={() => this.setState({ failedAt: null })}>Try Again</Button>}
      >
        The rest of Orvella still works.
      </EmptyState>
    )
  }
}
