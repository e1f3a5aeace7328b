import afKlint from './painters/afKlint.svg'
import cezanne from './painters/cezanne.svg'
import friedrich from './painters/friedrich.svg'
import hokusai from './painters/hokusai.svg'
import kandinsky from './painters/kandinsky.svg'
import klimt from './painters/klimt.svg'
import matisse from './painters/matisse.svg'
import mondrian from './painters/mondrian.svg'
import monet from './painters/monet.svg'
import turner from './painters/turner.svg'
import vanGogh from './painters/vanGogh.svg'
import vermeer from './painters/vermeer.svg'
import type { Suggestion } from './suggestions'

/** The pictures were made for Orvella, each in the style of its painter. */
const popularArtists: [name: string, lifespan: string, image: string][] = [
  ['Vincent van Gogh', '1853–1890', vanGogh],
  ['Claude Monet', '1840–1926', monet],
  ['Katsushika Hokusai', '1760–1849', hokusai],
  ['Gustav Klimt', '1862–1918', klimt],
  ['Johannes Vermeer', '1632–1675', vermeer],
  ['Wassily Kandinsky', '1866–1944', kandinsky],
  ['Caspar David Friedrich', '1774–1840', friedrich],
  ['J. M. W. Turner', '1775–1851', turner],
  ['Hilma af Klint', '1862–1944', afKlint],
  ['Paul Cézanne', '1839–1906', cezanne],
  ['Henri Matisse', '1869–1954', matisse],
  ['Piet Mondrian', '1872–1944', mondrian],
]

/** The suggestions of the search box before the user types anything. */
export const POPULAR_ITEMS: readonly Suggestion[] = popularArtists.map(([name, subtitle, image]) => ({
  key: `artist:${name}`,
  name,
  subtitle,
  image,
}))
