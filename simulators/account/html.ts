/**
 * Builds a small page that inserts its title and body as they are, so plain text must go through
 * escapeHtml first.
 */
export function htmlPage(titleHtml: string, bodyHtml: string): string {
  return `<!doctype html><meta charset="utf-8"><title>${titleHtml}</title>
<style>body{font:16px sans-serif;max-width:26rem;margin:4rem auto;color:#1a1f28}button,input{font:inherit;display:block;width:100%;box-sizing:border-box;margin:.5rem 0;padding:.7rem}</style>
<h1>${titleHtml}</h1>${bodyHtml}`
}

export const escapeHtml = (text: string): string =>
  text.replace(/[&<>"]/g, (character) => `&#${character.charCodeAt(0)};`)
