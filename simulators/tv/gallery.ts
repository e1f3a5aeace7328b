import { works } from '../art/works'

/** One piece of art on a TV. */
export interface Piece {
  contentId: string
  /**
   * The ids of the categories that contain the piece, such as the favourites. The TV's list of art contains the piece
   * once for each of them.
   */
  categories: string[]
  title: string
  width: number
  height: number
  matteId: string
  portraitMatteId: string
  photoFilter: string | null
  /**
   * The date in the list of art, such as "2025:03:07 09:05:01". Empty for art from Samsung's store, and for new pieces
   * if the TV's list contains no dates for them.
   */
  imageDate: string
  /** The piece is missing from the list of art until this time, in milliseconds since 1970. */
  listedFrom: number
  /**
   * The id of the simulated artwork, for pieces that the TV had from the start. Null for pictures that were sent to the
   * TV.
   */
  work: string | null
  /** If true, the TV doesn't delete this piece, and doesn't answer requests to delete it. */
  ignoresDeletion?: boolean
}

const OWN = 'MY-C0002'
const FAVOURITES = 'MY-C0008'
const STORE = 'SAM-C0001'

/** The pieces on one TV, and which one is on the screen. */
export class Gallery {
  pieces: Piece[] = []
  current: string | null = null
  /** The highest number that was used in an id so far. */
  lastNumber = 0

  /**
   * Adds simulated artworks: some as art from Samsung's store, the others as photos of the user. A few are favourites,
   * and a few are too small for a matte.
   */
  addInitialPieces(count: number, skippedWorks: number, hangs: 'landscape' | 'portrait') {
    const upright = hangs === 'portrait'
    const fitting = works.filter((work) => (upright ? work.height > work.width : work.width > work.height))
    for (let i = 0; i < count; i++) {
      const work = fitting[(skippedWorks + i) % fitting.length]
      if (!work) return
      const fromStore = i % 6 === 5
      const [long, short] = i % 9 === 7 ? [1600, 900] : [3840, 2160]
      this.pieces.push({
        contentId: this.takeFreeId(fromStore ? 'SAM-S' : 'MY_F', false),
        categories: fromStore ? [STORE] : i % 5 === 1 ? [OWN, FAVOURITES] : [OWN],
        title: work.title,
        width: upright ? short : long,
        height: upright ? long : short,
        matteId: i % 4 === 2 ? 'modern_polar' : 'none',
        portraitMatteId: 'none',
        photoFilter: i % 8 === 3 ? 'Mono' : null,
        imageDate: fromStore ? '' : formatTvDate(new Date(2025, 2, 1 + i, 9, i % 60)),
        listedFrom: 0,
        work: work.id,
      })
    }
    this.current = this.pieces[0]?.contentId ?? null
  }

  find(contentId: unknown) {
    return this.pieces.find((piece) => piece.contentId === contentId)
  }

  /** Adds a picture that was sent to the TV. */
  add(piece: Omit<Piece, 'contentId' | 'categories' | 'work'>, reuseIds: boolean): Piece {
    const added = { ...piece, contentId: this.takeFreeId('MY_F', reuseIds), categories: [OWN], work: null }
    this.pieces.push(added)
    return added
  }

  /** Removes a piece. If it is on the screen, the first piece takes its place. */
  remove(contentId: string) {
    this.pieces = this.pieces.filter((piece) => piece.contentId !== contentId)
    if (this.current === contentId) this.current = this.pieces[0]?.contentId ?? null
  }

  /**
   * The list of art that the TV sends to clients. It contains a piece once for each of its categories, and leaves out
   * pieces whose `listedFrom` is still to come.
   */
  listEntries(now: number) {
    return this.pieces
      .filter((piece) => piece.listedFrom <= now)
      .flatMap((piece) => piece.categories.map((category) => toListEntry(piece, category)))
  }

  private takeFreeId(prefix: string, reuse: boolean) {
    const idOf = (number: number) => prefix + String(number).padStart(4, '0')
    let number = reuse ? 1 : this.lastNumber + 1
    while (this.find(idOf(number))) number++
    this.lastNumber = Math.max(this.lastNumber, number)
    return idOf(number)
  }
}

export function toListEntry(piece: Piece, category = piece.categories[0]) {
  return {
    content_id: piece.contentId,
    category_id: category,
    title: piece.title,
    file_name: `${piece.contentId}.jpg`,
    matte_id: piece.matteId,
    portrait_matte_id: piece.portraitMatteId,
    width: piece.width,
    height: piece.height,
    image_date: piece.imageDate,
    ...(piece.photoFilter && { filter_id: piece.photoFilter }),
  }
}

/** Formats a date as "year:month:day hours:minutes:seconds". */
export function formatTvDate(date: Date) {
  const two = (value: number) => String(value).padStart(2, '0')
  const day = [date.getFullYear(), two(date.getMonth() + 1), two(date.getDate())].join(':')
  return `${day} ${[date.getHours(), date.getMinutes(), date.getSeconds()].map(two).join(':')}`
}
