/*
 * Wraps an icon button with a fixed arrow and label.
 */
import { ArrowLeft } from 'lucide-react'
import { IconButton } from './IconButton'

export function BackButton({ onClick }: { onClick(): void }) {
  return <IconButton label="Back" icon={<ArrowLeft />} onClick={onClick} />
}
