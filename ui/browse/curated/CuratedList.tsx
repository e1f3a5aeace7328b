import { unsplashMuseums } from './museums'
import { Button } from '../../parts/Button'
import { EmptyState } from '../../parts/EmptyState'
import { Notice } from '../../parts/Notice'
import { Screen } from '../../parts/Screen'
import { DiscoverCard, CollectionCardList } from '../DiscoverCard'
import { CollectionCardSkeleton } from '../CollectionCardSkeleton'
import { curatedEmojiOf, type CuratedCollection } from './curatedCollections'
import { curatedImageCount } from './curatedImageCount'
import { useCuratedCollections } from './useCuratedCollections'
import { curatedSections } from './curatedSections'
import styles from './CuratedList.module.css'

interface CuratedListProps {
  openCollection(collection: CuratedCollection): void
  /** Called with the museum's user name on Unsplash. */
  openMuseum(username: string): void
}

/** The list of curated collections, and of museums on Unsplash. */
export function CuratedList({ openCollection, openMuseum }: CuratedListProps) {
  const { collections, loading, error, refresh } = useCuratedCollections()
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
      {loading && collections.length === 0 && (
        <div className={styles.section}>
          <CollectionCardSkeleton count={6} />
        </div>
      )}
      {!loading && !error && collections.length === 0 && (
        <EmptyState title="No collections available">Check back later for curated collections.</EmptyState>
      )}
      {curatedSections(collections).map(({ title, icon, collections: list }) => (
        <Section key={title} title={title} icon={icon}>
          {list.map((collection) => (
            <DiscoverCard
              key={String(collection.id ?? collection.slug)}
              name={collection.name}
              emoji={curatedEmojiOf(collection)}
              color={collection.color}
              cover={collection.cover_image?.thumb_url}
              counts={countsOf(collection)}
              onOpen={() => openCollection(collection)}
            />
          ))}
        </Section>
      ))}
      <Section title="Museums on Unsplash" icon="🏛️">
        {unsplashMuseums.map(({ username, name, cover, photo }) => (
          <DiscoverCard
            key={username}
            name={name}
            photo={photo}
            cover={cover}
            onOpen={() => openMuseum(username)}
          />
        ))}
      </Section>
    </Screen>
  )
}

function countsOf(collection: CuratedCollection) {
  const count = curatedImageCount(collection)
  return count === null ? [] : [count]
}

function Section({ title, icon, children }: { title: string; icon: string; children: React.ReactNode }) {
  return (
    <section className={styles.section}>
      <h2>
        <span aria-hidden>{icon}</span> {title}
      </h2>
      <CollectionCardList>{children}</CollectionCardList>
    </section>
  )
}
