// `{@attach focused}`: a field that has just come takes the keys, with all of its text selected.
export function focused(input: HTMLInputElement) {
  input.focus()
  input.select()
}
