import path from "node:path";

/**
 * A floor's rooms stand in a list, and each room imports only those before it: so no two import each
 * other. The lists are in .oxlintrc.json; a new room takes one line there.
 */
const rooms = {
  meta: { schema: false },
  create(context) {
    const { floor, order } = context.options[0];

    /** Null for a file that lies beside the rooms, and for one of another floor. */
    function roomOf(file) {
      const [first, second] = path.relative(floor, file).split(path.sep).slice(0, -1);
      if (first === undefined || first === "..") return null;
      const holdsRooms = order.some((room) => room.startsWith(`${first}/`));
      return holdsRooms && second ? `${first}/${second}` : first;
    }

    const own = roomOf(context.filename);
    if (own === null) return {};
    const place = order.indexOf(own);
    if (place < 0)
      return {
        Program(node) {
          const message = `Put ${own} into the rooms of ${floor} (.oxlintrc.json), behind all that it imports.`;
          context.report({ node, message });
        },
      };

    function check({ source }) {
      if (typeof source?.value !== "string" || !source.value.startsWith(".")) return;
      const other = roomOf(path.resolve(path.dirname(context.filename), source.value));
      if (other === null || other === own || order.indexOf(other) < place) return;
      context.report({
        node: source,
        message: `${own} stands before ${other} in the rooms of ${floor} (.oxlintrc.json) and can't import it. Take what you need as a port, or move what both need to an earlier room.`,
      });
    }

    return {
      ImportDeclaration: check,
      ImportExpression: check,
      ExportNamedDeclaration: check,
      ExportAllDeclaration: check,
    };
  },
};

export default { meta: { name: "house" }, rules: { rooms } };
