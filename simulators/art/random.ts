/**
 * Random numbers from a seed. The same seed gives the same numbers on every computer, so that a painted work always
 * looks the same.
 */
export class Random {
  private state: number

  constructor(seed: number | string) {
    this.state = typeof seed === 'number' ? seed >>> 0 : hashText(seed)
  }

  /** Returns a random number that is at least 0 and less than 1. */
  next(): number {
    this.state = (this.state + 0x6d2b79f5) >>> 0
    let mixed = this.state
    mixed = Math.imul(mixed ^ (mixed >>> 15), mixed | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 0x1_0000_0000
  }

  between(low: number, high: number): number {
    return low + (high - low) * this.next()
  }

  integer(lowest: number, highest: number): number {
    return Math.floor(this.between(lowest, highest + 1))
  }

  chance(probability: number): boolean {
    return this.next() < probability
  }

  pick<T>(items: readonly T[]): T {
    const item = items[Math.floor(this.next() * items.length)]
    if (item === undefined) throw new Error('Nothing to pick from')
    return item
  }

  shuffled<T>(items: readonly T[]): T[] {
    return items
      .map((item) => ({ item, rank: this.next() }))
      .sort((a, b) => a.rank - b.rank)
      .map(({ item }) => item)
  }
}

export function hashText(text: string): number {
  let hash = 2166136261
  for (const character of text) hash = Math.imul(hash ^ (character.codePointAt(0) ?? 0), 16777619)
  return hash >>> 0
}

export type Noise = (x: number, y: number) => number

/**
 * Smooth noise: a random value between 0 and 1 at each pair of whole coordinates, and smooth transitions in between.
 */
export function createNoiseFunction(random: Random): Noise {
  const offset = random.integer(0, 1 << 20)
  const corner = (x: number, y: number) => {
    let hash = Math.imul(x + offset, 374761393) ^ Math.imul(y - offset, 668265263)
    hash = Math.imul(hash ^ (hash >>> 13), 1274126177)
    return ((hash ^ (hash >>> 16)) >>> 0) / 0x1_0000_0000
  }
  return (x, y) => {
    const left = Math.floor(x)
    const top = Math.floor(y)
    const u = ease(x - left)
    const v = ease(y - top)
    const upper = corner(left, top) * (1 - u) + corner(left + 1, top) * u
    const lower = corner(left, top + 1) * (1 - u) + corner(left + 1, top + 1) * u
    return upper * (1 - v) + lower * v
  }
}

/**
 * Mixes several layers of noise, each finer and weaker than the one before. The result is suitable for clouds, ridges
 * and leaves.
 */
export function layeredNoiseAt(noise: Noise, x: number, y: number, layers: number): number {
  let sum = 0
  let weight = 0.5
  let total = 0
  for (let layer = 0; layer < layers; layer++) {
    sum += noise(x, y) * weight
    total += weight
    weight /= 2
    x = x * 2.03 + 17.1
    y = y * 2.03 + 9.7
  }
  return sum / total
}

const ease = (t: number) => t * t * (3 - 2 * t)
