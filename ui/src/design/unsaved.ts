// Where the page keeps work that isn't saved. The first page looks there without loading the canvas.

// `unsaved` holds a design that is open, and `copy` the name of a file that was written when the program ended.
export const places = { unsaved: 'unsaved-design', copy: 'recovered-design' }
export const isSomeUnsaved = () => Object.values(places).some(place => localStorage.getItem(place))
