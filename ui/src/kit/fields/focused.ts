// `{@attach focused}` gives a new field the focus and selects all of its text.
export function focused(input: HTMLInputElement) {
  input.focus()
  input.select()
}
