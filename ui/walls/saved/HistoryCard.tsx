import { Bookmark, Check, Trash2 } from 'lucide-react'
import type { SceneOrRecentSend } from '../../../shared/bridge/scenesAndWalls'
import type { Wall } from '../../../shared/bridge/settings'
import { IconButton } from '../../parts/IconButton'
import { Tag } from '../../parts/Tag'
import { sceneLook } from '../../scenes/sceneLook'
import { SceneNameEditor } from '../../scenes/SceneNameEditor'
import { countTvsShowing } from '../../scenes/sceneTvStatus'
import { useTvLiveStates } from '../../tv/connection/useTvLiveStates'
import { formatRelativeTime } from './formatRelativeTime'
import { WallPreview } from './WallPreview'
import cards from '../../scenes/SceneCard.module.css'

interface HistoryCardProps {
  wall: Wall
  entry: SceneOrRecentSend
  isBeingShown: boolean
  onShow(): void
  onRename(name: string): void
  onKeep(): void
  onDelete(): void
}

/** A wall's scene or recent send. A click shows it on the TVs again. */
export function HistoryCard({
  wall,
  entry,
  isBeingShown,
  onShow,
  onRename,
  onKeep,
  onDelete,
}: HistoryCardProps) {
  const { name, tvs, saved, createdAt } = entry
  const live = useTvLiveStates()
  const isUp = tvs.length > 0 && countTvsShowing(tvs, live) === tvs.length
  return (
    <li className={cards.card} data-on={isUp || undefined} data-busy={isBeingShown || undefined}>
      <button type="button" aria-label={`Show ${name}`} className={cards.cover} onClick={onShow} />
      <WallPreview panels={wall.panels} entry={entry} />
      <footer className={cards.footer}>
        <SceneNameEditor
          name={name}
          emoji={saved && sceneLook(entry).emoji}
          label="Setup name"
          onRename={onRename}
          onClick={onShow}
        />
        {isBeingShown ? (
          <Tag tone="pending">Showing…</Tag>
        ) : isUp ? (
          <Tag tone="success">
            <Check aria-hidden className={cards.check} /> On the wall
          </Tag>
        ) : (
          <Tag>{formatRelativeTime(createdAt)}</Tag>
        )}
        <span className={cards.actions}>
          {!saved && (
            <IconButton small label="Save" aria-label={`Save ${name}`} icon={<Bookmark />} onClick={onKeep} />
          )}
          <IconButton
            small
            label="Delete"
            aria-label={`Delete ${name}`}
            icon={<Trash2 />}
            onClick={onDelete}
          />
        </span>
      </footer>
    </li>
  )
}
