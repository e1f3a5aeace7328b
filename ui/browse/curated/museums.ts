/** A museum or library that shows its works on Unsplash. */
export interface UnsplashMuseum {
  name: string
  /** The museum's user name on Unsplash. The window uses this name as the museum's id. */
  username: string
  readonly cover: string
  photo: string
}

const list: [name: string, username: string, coverId: string, letters: string, colour: string][] = [
  ['Art Institute of Chicago', 'artchicago', '1705599773334-b73b8f707101', 'AIC', '#8e3b46'],
  ['Cleveland Museum of Art', 'clevelandart', '1684093026138-66f645a54e58', 'CMA', '#3f6a6b'],
  ['New York Public Library', 'nypl', '1576495169018-bd2414046c6b', 'NY', '#7a5a34'],
  ['Europeana', 'europeana', '1586537049236-b212dc756931', 'E', '#3c568c'],
  ['Birmingham Museums', 'birminghammuseumstrust', '1695844918823-8ec54d7d839c', 'BM', '#6a4a7c'],
  ['British Library', 'britishlibrary', '1581337204873-ef36aa186caa', 'BL', '#8a4a2f'],
  ['Te Papa', 'tepapa', '1684410767032-1ce876f35aa2', 'TP', '#2f6f5a'],
  ['Natural History Museum', 'nhm', '1700142787007-8d8450a9ef22', 'NH', '#566b33'],
  ['National Gallery of Art', 'nationalgallery', '1763491905762-66f2d0bf57ac', 'NG', '#4b4f63'],
  ['The Walters Art Museum', 'thewalters', '1762119594516-074b5a0bd683', 'W', '#7c3f5e'],
  ['Smithsonian', 'smithsonian', '1774013655861-cda06b1ce5ee', 'S', '#35607e'],
]

const museumCoverUrl = (photoId: string) =>
  `${window.hostValues?.photoService ?? 'https://images.unsplash.com'}/${photoId}?w=800&q=80&fm=jpg&fit=crop&ar=16:9`

/**
 * Draws a simple logo with the museum's initials. The real logos may not be used, because they belong to the museums.
 */
function museumLogo(letters: string, colour: string): string {
  const size = [0, 40, 32, 24][letters.length]
  const drawing =
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 80 80"><rect width="80" height="80" fill="${colour}"/>` +
    '<circle cx="40" cy="40" r="34" fill="none" stroke="#f3efe6" stroke-opacity=".35"/>' +
    `<text x="40" y="41" fill="#f3efe6" font-family="Georgia,serif" font-size="${size}" text-anchor="middle" dominant-baseline="central">${letters}</text></svg>`
  return `data:image/svg+xml,${encodeURIComponent(drawing)}`
}

export const unsplashMuseums: readonly UnsplashMuseum[] = list.map(
  ([name, username, coverId, letters, colour]) => ({
    name,
    username,
    get cover() {
      return museumCoverUrl(`photo-${coverId}`)
    },
    photo: museumLogo(letters, colour),
  }),
)
