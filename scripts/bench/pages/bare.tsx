import { createRoot } from "react-dom/client";

// Draws one heading with React, the least a page can show.
createRoot(document.getElementById("root")!).render(<h1>Trang chủ</h1>);
