import { COLLECTION_COLORS } from '../../../shared/collectionColors'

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

/** A lighter version of a collection's colour, in which its name stays readable. */
export const collectionNameColor = (color: string) => `color-mix(in oklab, ${color}, var(--color-text) 45%)`

/** A faint version of a collection's colour, for the background of its name. Needs a colour such as "#4E637D". */
export const collectionBackground = (color: string) => `${color}1A`
