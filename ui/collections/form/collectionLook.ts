/** The first is that of a new collection. */
export const collectionColorSwatches = [
  '#FF6B6B',
  '#FF8C42',
  '#FFD93D',
  '#4CAF50',
  '#4ECDC4',
  '#5E9FFF',
  '#7B68EE',
  '#E91E63',
  '#FF5722',
  '#00BCD4',
  '#9C27B0',
  '#FF6AC7',
] as const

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

/** A faint surface of a collection's colour, for its name to stand on. */
export const collectionTint = (color: string) => `${color}1A`
