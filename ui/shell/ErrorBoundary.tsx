import { Component, type ReactNode } from 'react'
import { TriangleAlert } from 'lucide-react'
import { Button } from '../parts/Button'
import { EmptyState } from '../parts/EmptyState'

interface ErrorBoundaryProps {
  part?: 'screen' | 'sidebar' | 'title bar'
  /**
   * Identifies the user's visit to a screen. If the children have failed, they are rendered again at the next visit.
   */
  visit?: string
  children: ReactNode
}

/**
 * Thrown if the code of a screen can't be loaded, for example because an update has replaced the files of the open
 * window.
 */
export class CodeNotLoadedError extends Error {}

/** Shows a "Try Again" button in place of a part of the window that has failed. The other parts still work. */
export class ErrorBoundary extends Component<ErrorBoundaryProps, { failedVisit: string | null }> {
  /** `failedVisit` is the `visit` during which the children failed. Null while they work. */
  override state = { failedVisit: null }
  private needsNewPage = false

  static getDerivedStateFromProps(
    { visit = '' }: ErrorBoundaryProps,
    { failedVisit }: { failedVisit: string | null },
  ) {
    return failedVisit !== null && failedVisit !== visit ? { failedVisit: null } : null
  }

  override componentDidCatch(error: unknown) {
    const { part = 'screen', visit = '' } = this.props
    console.error(`A ${part} failed:`, error)
    this.needsNewPage = error instanceof CodeNotLoadedError
    this.setState({ failedVisit: visit })
  }

  private readonly tryAgain = () => {
    // After a failure, React never tries again to load the code of a screen, so the whole page is loaded anew.
    // `replace` opens the same screen again. After a reload, the window's history would begin at Home (see
    // `restoreOrResetHistory`).
    if (this.needsNewPage) location.replace(location.href)
    else this.setState({ failedVisit: null })
  }

  override render() {
    const { part = 'screen', children } = this.props
    if (this.state.failedVisit === null) return children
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
