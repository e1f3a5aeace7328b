import { COLLECTION_COLORS } from '../../../shared/collectionColours'

/** The first is that of a new collection. */
export const collectionColorSwatches = Object.values(COLLECTION_COLORS)

const categories = {
  Seasons: '🌸 ☀️ 🍂 ❄️ 🌷 🌻 🍁 ⛄ 🌼 🌞 🌤️ 🍃 🌨️ 🧣',
  Nature: '🌿 🌊 🏔️ 🌅 🌙 ⭐ 🌈 🔥 🌲 🍄 🌵 🪵 🌧️ 🌋',
  Art: '🖼️ 🎨 ✨ 💫 🎭 📸 🎬 🎵 🪄 🖌️ 🧵 🎼 🎤 🎻',
  Objects: '💎 🏠 🚗 ✈️ ⚡ 💡 📚 🎁 🕯️ 🧭 🪞 🪴 🧺 🛋️',
  Animals: '🦋 🐦 🐱 🐶 🦊 🐻 🦁 🐼 🦉 🦌 🐇 🦢 🐬 🐢',
  Food: '🍎 🍕 ☕ 🍷 🍰 🌮 🍣 🍦 🥐 🍇 🍋 🍜 🧁 🍓',
  Travel: '🗺️ 🧳 🚂 🚲 ⛵ 🏕️ 🏖️ 🗽 🗼 🏝️ 🛶 🚠 🚞 🛤️',
  Weather: '☀️ 🌤️ ⛅ 🌥️ ☁️ 🌦️ 🌧️ ⛈️ 🌩️ 🌨️ 🌪️ 🌫️ 🌬️ ☔',
  Places: '🏡 🏛️ ⛪ 🏞️ 🏜️ 🏝️ 🌉 🌇 🏙️ 🎡 🛤️ 🏰 🗿 ⛲',
  Moods: '✨ 💭 🤍 🕊️ 🌙 ☁️ 🌈 💫 🫧 🪩 💛 🧡 💜 🩵',
}

export const collectionEmojiCategories = Object.entries(categories).map(([label, emoji]) => ({
  key: label.toLowerCase(),
  label,
  emoji: emoji.split(' '),
}))

/** A collection's colour, light enough for its name. */
export const collectionNameColor = (color: string) => `color-mix(in oklab, ${color}, var(--color-text) 45%)`

/** A faint surface of a collection's colour, for its name to stand on. */
export const collectionTint = (color: string) => `${color}1A`
