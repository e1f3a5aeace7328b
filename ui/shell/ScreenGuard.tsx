import { Component, type ReactNode } from 'react'
import { TriangleAlert } from 'lucide-react'
import { Button } from '../parts/Button'
import { EmptyState } from '../parts/EmptyState'

interface ScreenGuardProps {
  part?: 'screen' | 'sidebar' | 'title bar'
  /** Identifies the visit to the screen. When it changes, the children are rendered again after a failure. */
  place?: string
  children: ReactNode
}

/** A screen's code couldn't be loaded, for example because Orvella has been updated since its window was opened. */
export class MissingCode extends Error {}

/** An error boundary: if a part of the window fails, the other parts still work, and the user can try again. */
export class ScreenGuard extends Component<ScreenGuardProps, { failedAt: string | null }> {
  override state = { failedAt: null }
  private needsNewPage = false

  static getDerivedStateFromProps(
    { place = '' }: ScreenGuardProps,
    { failedAt }: { failedAt: string | null },
  ) {
    return failedAt !== null && failedAt !== place ? { failedAt: null } : null
  }

  override componentDidCatch(error: unknown) {
    const { part = 'screen', place = '' } = this.props
    console.error(`A ${part} failed:`, error)
    this.needsNewPage = error instanceof MissingCode
    this.setState({ failedAt: place })
  }

  private readonly tryAgain = () => {
    // React never loads the code of a screen a second time. The new page opens the same screen, unlike after a reload.
    if (this.needsNewPage) location.replace(location.href)
    else this.setState({ failedAt: null })
  }

  override render() {
    const { part = 'screen', children } = this.props
    if (this.state.failedAt === null) return children
    const again = <Button onClick={this.tryAgain}>Try Again</Button>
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
