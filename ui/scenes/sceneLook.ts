import type { Scene } from '../../shared/bridge/scenesAndWalls'

export interface SceneLook {
  emoji: string
  color: string
}

/** The first rule with a word that occurs in the scene's name decides on emoji and colour. */
const SCENE_LOOK_RULES: readonly (readonly [words: RegExp, emoji: string, color: string])[] = [
  [/christmas|xmas|noel/, '🎄', '#4CAF50'],
  [/halloween|spooky|pumpkin/, '🎃', '#FF8C42'],
  [/thanksgiving|harvest/, '🦃', '#FF8C42'],
  [/valentine|love|romance/, '❤️', '#FF6B6B'],
  [/easter/, '🐣', '#FFD93D'],
  [/hanukkah|chanukah/, '🕎', '#5E9FFF'],
  [/new year|party|celebrat/, '🎉', '#7B68EE'],
  [/birthday/, '🎂', '#FF6AC7'],
  [/winter|snow|holiday/, '❄️', '#5E9FFF'],
  [/fall|autumn/, '🍂', '#FF8C42'],
  [/spring|bloom|flower/, '🌸', '#E91E63'],
  [/summer|beach|sun/, '☀️', '#FFD93D'],
  [/night|evening|moon|dark/, '🌙', '#7B68EE'],
  [/morning|sunrise|dawn/, '🌅', '#FF8C42'],
  [/sea|ocean|coast|lake/, '🌊', '#4ECDC4'],
  [/forest|garden|nature|green/, '🌿', '#4CAF50'],
  [/family|kids|photo/, '📸', '#4ECDC4'],
]
const DEFAULT_SCENE_LOOK: SceneLook = { emoji: '🖼️', color: '#5E9FFF' }

export function sceneLookFromName(name: string | null | undefined): SceneLook {
  const text = (name ?? '').toLowerCase()
  const [, emoji, color] = SCENE_LOOK_RULES.find(([words]) => words.test(text)) ?? []
  return emoji && color ? { emoji, color } : DEFAULT_SCENE_LOOK
}

/** The emoji and colour of a scene. If the user hasn't chosen them, they are derived from the scene's name. */
export function sceneLook({ name, emoji, color }: Pick<Scene, 'name' | 'emoji' | 'color'>): SceneLook {
  const suggested = sceneLookFromName(name)
  return { emoji: emoji || suggested.emoji, color: color || suggested.color }
}
