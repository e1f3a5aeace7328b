/*
 * Shows an empty state under the given name, saying that the screen isn't built yet.
 */
import { Hammer } from 'lucide-react'
import { EmptyState } from '../parts/EmptyState'

export function NotBuiltYet({ name }: { name: string }) {
  return (
    <EmptyState icon={<Hammer />} title={name}>
      This screen isn&apos;t built yet.
    </EmptyState>
  )
}
