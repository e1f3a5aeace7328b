import type { CSSProperties } from 'react'
import { unsplashMuseums } from '../../browse/museums'
import { Button } from '../../parts/Button'
import { EmptyState } from '../../parts/EmptyState'
import { Notice } from '../../parts/Notice'
import { Picture } from '../../parts/Picture'
import { Screen } from '../../parts/Screen'
import { useGo } from '../../window/place'
import { CollectionCardSkeleton } from '../CollectionCardSkeleton'
import { useFeaturedCollections } from '../useFeaturedCollections'
import type { CollectionsPlace } from './CollectionsScreen'
import { curatedSections, emojiOf, getCollectionImageCount } from './curatedSections'
import styles from './CuratedList.module.css'

/** Collections for everybody, and the museums of the photo service. */
export function CuratedList() {
  const { collections, loading, error, refresh } = useFeaturedCollections()
  const go = useGo()
  const open = (place: CollectionsPlace) => go('/collections', { state: place })
  return (
    <Screen title="Collections">
      {error && (
        <Notice tone="danger" className={styles.notice}>
          <span>{error}</span>
          <Button small onClick={() => void refresh()}>
            Try Again
          </Button>
        </Notice>
      )}
      {loading && <CollectionCardSkeleton count={6} />}
      {!loading && !error && collections.length === 0 && (
        <EmptyState title="No collections available">Check back later for curated collections.</EmptyState>
      )}
      {curatedSections(collections).map(({ type, title, icon, collections: list }) => (
        <Section key={type} title={title} icon={icon}>
          {list.map((collection) => (
            <CollectionCard
              key={String(collection.id ?? collection.slug)}
              name={collection.name}
              emoji={emojiOf(collection)}
              color={collection.color}
              cover={collection.cover_image?.thumb_url}
              count={getCollectionImageCount(collection)}
              onOpen={() => open({ selectedCollection: collection })}
            />
          ))}
        </Section>
      ))}
      <Section title="Museums on Unsplash" icon="🏛️">
        {unsplashMuseums.map(({ username, name, cover, photo }) => (
          <CollectionCard
            key={username}
            name={name}
            photo={photo}
            cover={cover}
            count={null}
            onOpen={() => open({ openMuseum: username })}
          />
        ))}
      </Section>
    </Screen>
  )
}

function Section({ title, icon, children }: { title: string; icon: string; children: React.ReactNode }) {
  return (
    <section className={styles.section}>
      <h2>
        <span aria-hidden>{icon}</span> {title}
      </h2>
      <ul className={styles.cards}>{children}</ul>
    </section>
  )
}

interface CollectionCardProps {
  name: string
  emoji?: string
  /** A museum's own mark, in place of an emoji. */
  photo?: string
  color?: string | null
  cover?: string | null
  count: number | null
  onOpen(): void
}

function CollectionCard({ name, emoji, photo, color, cover, count, onOpen }: CollectionCardProps) {
  return (
    <li>
      <button
        type="button"
        className={styles.card}
        style={{ '--tint': color || 'var(--color-accent)' } as CSSProperties}
        onClick={onOpen}
      >
        <Picture src={cover} alt="" className={styles.cover} />
        {count !== null && <span className={styles.count}>{count}</span>}
        <span className={styles.name}>
          {photo ? <img src={photo} alt="" /> : <span aria-hidden>{emoji}</span>}
          {name}
        </span>
      </button>
    </li>
  )
}
