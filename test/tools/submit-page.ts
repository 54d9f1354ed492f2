/** Does what a person does on a web page: fills its form in and presses its button. */
export async function submitPage(
  place: string,
  fields: Readonly<Record<string, string>> = {},
): Promise<string> {
  const html = await (await fetch(place)).text();
  const form = new URLSearchParams();
  for (const [, name, value] of html.matchAll(
    /<(?:input|button)[^>]*? name="(\w+)"[^>]*? value="([^"]*)"/g,
  ))
    if (name !== "refuse") form.set(name!, value!);
  for (const [name, value] of Object.entries(fields)) form.set(name, value);
  const [, action = "/"] = /action="([^"]+)"/.exec(html) ?? [];
  const answer = await fetch(new URL(action, place), { method: "POST", body: form });
  return answer.text();
}
