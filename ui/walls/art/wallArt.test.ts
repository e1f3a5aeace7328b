import { expect, test } from 'vitest'
import type { WallPanel } from '../../../shared/bridge/settings'
import { framingAfterDrag, artBeingFramed, framingAtZoom } from './framedArt'
import { queueLayout } from './queueLayout'
import { centred, pictureForAllTvs, withPieceFraming, noArt, type StagedArt, type WallArt } from './wallArt'
import { addToTrayOrReplacePictureForAllTvs, selectInTray, removeFromTrayAndQueues } from './tray/trayChanges'
import { withoutQueueOfTv, removeFromQueue } from './queueChanges'
import {
  artAfterDrop,
  dropHint,
  queueHighlight,
  type DropPlace,
  type QueueHighlight,
  type WallDragPayload,
} from './wallDrag'
import { recipientTvKeysOf, sendButtonLabel, buildWallSendRequest } from './wallSend'

const stage = (id: string): StagedArt => ({
  id,
  path: `/tmp/${id}.jpg`,
  width: 4000,
  height: 2000,
  name: id.toUpperCase(),
  source: { id, original: { source: 'met', id }, source: 'met' },
})
const panels: WallPanel[] = [
  { tvKey: 'hall', x: 0, y: 0, sizeInches: 65, orientation: 'landscape' },
  { tvKey: 'attic', x: 148.9, y: 0, sizeInches: 65, orientation: 'portrait' },
]
const wall = { id: 'wall', name: 'Wall', gapCm: 5, bezel: 'gray' as const, panels }
const moved = { zoom: 2, cx: 0.5, cy: 0.5 }

const artOf = (queues: Record<string, string>, staged = 'abcd'): WallArt => ({
  ...noArt,
  arrangement: 'one',
  staged: [...staged].map(stage),
  queues: new Map(Object.entries(queues).map(([tvKey, ids]) => [tvKey, [...ids]])),
})
const queuesOf = ({ queues }: WallArt) =>
  Object.fromEntries([...queues].map(([tvKey, ids]) => [tvKey, ids.join('')]))

const matted = { ...stage('a'), withoutMat: { ...stage('a'), width: 3000, height: 1500 } }

test('a single picture spans the wall without its mat, until the user chooses another one', () => {
  const first = addToTrayOrReplacePictureForAllTvs(noArt, [matted])
  expect([pictureForAllTvs(first), pictureForAllTvs({ ...first, arrangement: 'same' })?.width]).toEqual([
    matted.withoutMat,
    4000,
  ])
  const framed = artBeingFramed(first, panels)!.withFraming(first, moved)
  for (const art of [first, framed, { ...first, arrangement: 'same' as const }]) {
    const second = addToTrayOrReplacePictureForAllTvs(art, [stage('b')])
    expect(artBeingFramed(second, panels)).toMatchObject({ piece: { id: 'b' }, framing: centred })
  }
})

test('art that was given to a TV stays there when it is the last in the tray, and when more is added', () => {
  const art = removeFromTrayAndQueues(artAfterDrop(artOf({}, 'ab'), 'hall', { stagedId: 'b' }, 'tv'), 'a')
  expect([sendButtonLabel(art), addToTrayOrReplacePictureForAllTvs(art, [stage('c')]).staged.length]).toEqual(
    ['Send to 1 TV', 2],
  )
})

test('a TV that hangs in another way than a picture was made for shows the picture without its mat', () => {
  const art = { ...artOf({ hall: 'a', attic: 'a' }), staged: [matted] }
  const widthOn = (selected: string) => artBeingFramed({ ...art, selected }, panels)?.piece.width
  expect([widthOn('hall'), widthOn('attic')]).toEqual([4000, 3000])
})

test.each([{ ...artOf({}), arrangement: 'same' as const }, artOf({ hall: 'a', attic: 'a' })])(
  'a painting that was cropped for an upright TV is sent whole to a landscape TV (case %#)',
  (art) => {
    const forOtherOrientation = { ...stage('whole'), id: 'a' }
    const staged = [{ ...stage('a'), width: 2160, height: 3840, forOtherOrientation }]
    const { assignments } = buildWallSendRequest(wall, { ...art, staged })!
    // For both TVs, the chosen picture is recorded, so that it gets a TV badge in its collection, and no sync sends it
    // again.
    expect(assignments!.map(({ tvKey, imagePath, artwork }) => [tvKey, imagePath, artwork!.id])).toEqual([
      ['hall', '/tmp/whole.jpg', 'a'],
      ['attic', '/tmp/a.jpg', 'a'],
    ])
  },
)

const ofTray: WallDragPayload = { stagedId: 'a' }
const several: WallDragPayload = { stagedIds: ['a', 'b', 'c'] }
const all: WallDragPayload = { fromTvKey: 'hall' }
const queued = (stackIndex: number, stagedId = 'abc'[stackIndex]!): WallDragPayload => ({
  stagedId,
  fromQueue: 'hall',
  stackIndex,
})

test.each<[string, WallDragPayload, DropPlace, Record<string, string>, string | null, object]>([
  ['a piece on an empty TV', ofTray, 'tv', { hall: 'b' }, 'Drop here', { hall: 'b', attic: 'a' }],
  ['a piece on a TV with others', ofTray, 'tv', { attic: 'b' }, 'Add to stack', { attic: 'ba' }],
  ['a piece that the TV already has', ofTray, 'tv', { attic: 'a' }, 'Already on this TV', { attic: 'a' }],
  ['several pieces', several, 'queue', { attic: 'b' }, 'Add 2 here', { attic: 'bac' }],
  [
    'several pieces that the TV already has',
    several,
    'tv',
    { attic: 'cba' },
    'Already on this TV',
    { attic: 'cba' },
  ],
  ['a queued piece', queued(0), 'tv', { hall: 'ab' }, 'Move here', { hall: 'b', attic: 'a' }],
  ['the last queued piece', queued(0), 0, { hall: 'a', attic: 'b' }, 'Move here', { attic: 'ba' }],
  ['a whole queue', all, 'tv', { hall: 'ab' }, 'Swap', { attic: 'ab' }],
  ['a queue on a queue', all, 'queue', { hall: 'ab', attic: 'c' }, 'Swap', { hall: 'c', attic: 'ab' }],
])('a drop adds, moves or swaps what its hint promises: %s', (_, payload, place, before, hint, after) => {
  const art = artOf(before)
  expect(dropHint(art, 'attic', payload)).toBe(hint)
  expect(queuesOf(artAfterDrop(art, 'attic', payload, place))).toEqual(after)
})

test.each<[WallDragPayload, DropPlace, string, QueueHighlight | null]>([
  [queued(0), 1, 'bac', { piece: 1, side: 'after' }],
  [queued(0), 2, 'bca', { piece: 2, side: 'after' }],
  [queued(2), 0, 'cab', { piece: 0, side: 'before' }],
  [queued(0), 'queue', 'bca', null],
  [queued(1), 1, 'abc', null],
  [queued(7, 'x'), 0, 'abc', { piece: 0, side: 'before' }],
  [queued(0), 'tv', 'abc', null],
  [all, 'queue', 'abc', null],
])('dropping %j on its own TV at %s results in the order %s', (payload, place, after, mark) => {
  const art = artOf({ hall: 'abc' })
  expect(dropHint(art, 'hall', payload)).toBeNull()
  expect(queuesOf(artAfterDrop(art, 'hall', payload, place))).toEqual({ hall: after })
  expect(queueHighlight(payload, { tvKey: 'hall', place })).toEqual(mark)
})

test.each([ofTray, several, all, queued(0)])(
  'dragging %j over a piece of another TV marks the whole queue',
  (payload) => {
    expect(queueHighlight(payload, { tvKey: 'attic', place: 0 })).toBe('queue')
  },
)

test('pictures keep their framing when TVs are swapped, and lose it when they leave a TV', () => {
  const art = withPieceFraming(artOf({ hall: 'ab', attic: 'c' }), 'hall', 'a', moved)
  const framings = ({ framings }: WallArt) => Object.fromEntries(framings)
  expect(framings(artAfterDrop(art, 'attic', all, 'tv'))).toEqual({ 'attic|a': moved })
  expect(framings(artAfterDrop(art, 'attic', queued(0), 'tv'))).toEqual({})
  expect(framings(withoutQueueOfTv(art, 'hall'))).toEqual({})
  const without = removeFromTrayAndQueues(art, 'a')
  expect([framings(without), queuesOf(without), without.staged.length]).toEqual([
    {},
    { hall: 'b', attic: 'c' },
    3,
  ])
  expect(queuesOf(removeFromQueue(without, 'hall', 'b'))).toEqual({ attic: 'c' })
})

test('pictures are selected like files in a folder', () => {
  const clicks: [string, string, string][] = [
    ['b', '', 'b'],
    ['d', 'range', 'bcd'],
    ['a', 'range', 'ab'],
    ['d', 'add', 'abd'],
    ['a', 'add', 'bd'],
    ['c', 'range add', 'abcd'],
    ['c', '', 'c'],
    ['c', '', ''],
  ]
  clicks.reduce((art, [id, keys, expected]) => {
    const next = selectInTray(art, id, { range: keys.includes('range'), add: keys.includes('add') })
    expect(next.picked.join('')).toBe(expected)
    return next
  }, artOf({}))
})

test.each([
  [artOf({}), 'Send', null],
  [artOf({ hall: 'a', attic: 'b' }), 'Send to 2 TVs', '2 artworks'],
  [artOf({ hall: 'a', attic: 'ab' }), 'Send 3 pieces to 2 TVs', 'A'],
  [artOf({ hall: 'abc' }), 'Send 3 pieces to 1 TV', 'A'],
  [{ ...artOf({}, 'a'), arrangement: 'same' as const }, 'Send to Wall', 'A'],
])('the button and the name of a send describe its content (case %#)', (art, label, name) => {
  expect([sendButtonLabel(art), buildWallSendRequest(wall, art)?.setupName ?? null]).toEqual([label, name])
})

test('a picture that the user has moved on its TV is sent as an artwork of its own with a crop', () => {
  const art = withPieceFraming(artOf({ attic: 'ba', hall: 'a' }), 'hall', 'a', moved)
  const request = buildWallSendRequest(wall, art)!
  expect(recipientTvKeysOf(request)).toEqual(['attic', 'hall'])
  expect(request.assignments!.map(({ tvKey, imagePath }) => [tvKey, imagePath])).toEqual([
    ['attic', '/tmp/b.jpg'],
    ['attic', '/tmp/a.jpg'],
    ['hall', '/tmp/a.jpg'],
  ])
  const [, plain, cut] = request.assignments!
  expect(plain!.artwork).toBe(art.staged[0]!.source)
  expect(cut!.artwork).toMatchObject({
    trackAsDistinctVariant: true,
    recipe: { orientationMode: 'landscape', cropPct: { widthPct: 0.4445, heightPct: 0.5 } },
  })
})

test('dragged art follows the pointer and always covers the screen', () => {
  const art = { ...artOf({ hall: 'a' }), selected: 'hall' }
  const framed = artBeingFramed(art, panels)!
  // The art has 4000 × 2000 pixels. The screen shows 3556 × 2000 of them, so the art can only be moved sideways.
  expect(framingAfterDrag(framed, 5, 30).cy).toBe(0.5)
  expect(framingAfterDrag(framed, 5, 0).cx).toBeCloseTo(0.5 - (5 * 2000) / 80.94 / 4000, 3)
  expect(framingAfterDrag(framed, 500, 0).cx).toBeCloseTo(3556 / 2 / 4000, 3)
  expect([framingAtZoom(framed, 4.15).zoom, framingAtZoom(framed, 0.85)]).toEqual([4, centred])
  expect(artBeingFramed({ ...art, selected: 'attic' }, panels)).toBeNull()
})

test('framing the art of a TV ends when another TV gets art, and when new pictures arrive in the tray', () => {
  const art = { ...artOf({ hall: 'a' }), selected: 'hall' }
  const selectedAfterDropOn = (tvKey: string) => artAfterDrop(art, tvKey, { stagedId: 'b' }, 'tv').selected
  expect([selectedAfterDropOn('hall'), selectedAfterDropOn('attic')]).toEqual(['hall', null])
  expect(addToTrayOrReplacePictureForAllTvs(art, [stage('e')]).selected).toBeNull()
})

test('the next pictures of a TV are drawn below it, unless another TV hangs there', () => {
  const above = panels[0]!
  const below = { ...above, tvKey: 'below', y: 86 }
  const free = { isInside: false, thumbnail: { width: 71, height: 40 }, hasLabel: true }
  expect(queueLayout(above, panels, 2, 2)).toMatchObject(free)
  const tallNeighbour = { ...panels[1]!, x: 148.8 }
  expect(queueLayout(above, [above, tallNeighbour], 2, 2)).toMatchObject(free)
  expect(queueLayout(above, [above, below], 2, 3)).toMatchObject({ ...free, isInside: true })
  expect(queueLayout(above, [above, below], 2, 0.5)).toMatchObject({
    thumbnail: { width: 32, height: 18 },
    hasLabel: false,
  })
})
