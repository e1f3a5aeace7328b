/** "1 image" or "3 images". */
export const imageCountText = (count: number): string => `${count} ${count === 1 ? 'image' : 'images'}`
