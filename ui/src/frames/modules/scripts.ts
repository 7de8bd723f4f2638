// Shared parts of templates' scripts. Each script contains its own copy, so that a copied module is complete.

// Puts text between two stars into <b>. Runs once after each change of the texts.
export const stars = `if (!keep.starred) {
  keep.starred = true;
  for (const element of $$('.say')) {
    const walk = document.createTreeWalker(element, NodeFilter.SHOW_TEXT), texts = [];
    while (walk.nextNode()) texts.push(walk.currentNode);
    if (element.textContent.split('*').length % 2 === 0) continue;
    let strong = false;
    for (const text of texts) text.replaceWith(...text.data.split('*').map((part, at) => {
      if (at) strong = !strong;
      if (!strong || !part) return part;
      const made = document.createElement('b');
      made.textContent = part;
      return made;
    }));
  }
}`

// `part` is the progress of a movement that starts `at` and takes `time` seconds. `out` and `both` are easings.
export const moves = `const part = (at, time) => time > 0 ? clamp((t - at) / time, 0, 1) : Number(t >= at);
const out = k => k < 1 ? 1 - 2 ** (-10 * k) : 1;
const both = k => k < 0.5 ? 8 * k ** 4 : 1 - (2 - 2 * k) ** 4 / 2;`

// Returns the text typed so far. A Korean syllable first appears as its initial consonant.
export const typing = `const typed = (text, count) => {
  const all = [...text], whole = Math.floor(count), code = (all[whole] ?? ' ').charCodeAt(0) - 0xac00;
  const begun = code >= 0 && code < 11172 && count - whole > 0.4;
  return all.slice(0, whole).join('') + (begun ? 'ㄱㄲㄴㄷㄸㄹㅁㅂㅃㅅㅆㅇㅈㅉㅊㅋㅌㅍㅎ'[Math.floor(code / 588)] : '');
};`

// Returns the width of a logo's ground that is `size` high. For wide logos it is wider, so that they look as large as square
// ones, and they use nearly all of it. If the ground is `bare`, nobody sees it, and the logo needs no margin.
export const logoWidth = `const logoWidth = (image, size, most, bare) => {
  const form = image.naturalWidth / image.naturalHeight || 1;
  image.style.width = bare ? '100%' : form > 1.6 ? '88%' : '';
  image.style.height = bare ? '100%' : form < 0.6 ? '76%' : '';
  return clamp(size * Math.sqrt(form), size, Math.max(size, most));
};`

// Returns the path of a barcode. The bars are always the same.
export const barcode = `const barcode = (width, height) => {
  let x = 0, seed = 7, path = '';
  while (x < width - 1) {
    seed = seed * 16807 % 2147483647;
    const wide = Math.min([1, 1, 2, 3][seed % 4], width - x);
    path += 'M' + x + ' 0h' + wide + 'v' + height + 'h' + -wide + 'Z';
    x += wide + [1, 1.6, 2][(seed >> 5) % 3];
  }
  return path;
};`
