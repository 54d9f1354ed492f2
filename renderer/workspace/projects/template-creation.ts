import { ipcErrorKey } from "../../foundation/ipc-error-key.ts";
import { installPython, PYTHON_INSTALL_FAILED } from "../../setup/install-python.ts";
import type { ProjectsContext } from "./projects-context.ts";
import type { TemplateCreateRequest } from "./projects-state.ts";
import { validateTemplateForm, type TemplateForm } from "./template-form.ts";

/** Makes projects from templates, and asks first for the Python that some of them need. */
export function templateCreation({ bridge, store, change, openAdded }: ProjectsContext) {
  const createFrom = async (request: TemplateCreateRequest): Promise<boolean> => {
    const answer = await bridge.invoke("projects.createFromTemplate", request);
    if (answer.ok) openAdded(answer.data.project);
    else change({ errorKey: ipcErrorKey(answer.error), notice: undefined });
    return answer.ok;
  };

  /** Answers whether to go on; when Python is missing, the user is asked first. */
  const pythonThere = async (request: TemplateCreateRequest): Promise<boolean> => {
    const { templateId } = request;
    const needs = await bridge.invoke("projects.templateNeeds", { templateId });
    // A failed look stops nothing: the service checks again before it makes the project.
    if (!needs.ok || needs.data.python === "ok") return true;
    const plan = await bridge.invoke("setup.installPlan", { item: "python" });
    if (!plan.ok) {
      change({ errorKey: ipcErrorKey(plan.error), notice: undefined });
      return false;
    }
    const template = store.get().templates.find(({ id }) => id === templateId);
    change({
      pythonConsent: {
        request,
        templateTitleKey: template?.titleKey ?? "",
        display: plan.data.display,
        installing: false,
      },
    });
    return false;
  };

  /** One project at a time: a second press on the button must not make a second one. */
  const whileCreating = async (work: () => Promise<boolean>): Promise<boolean> => {
    change({ creating: true });
    try {
      return await work();
    } finally {
      change({ creating: false });
    }
  };

  return {
    /** The field is being put right: what was wrong with it no longer holds. */
    clearFieldError(field: string): void {
      const { [field]: wrong, ...fieldErrors } = store.get().fieldErrors;
      if (wrong !== undefined) change({ fieldErrors });
    },

    async create(form: TemplateForm): Promise<boolean> {
      const { pythonConsent, creating, templates } = store.get();
      if (pythonConsent || creating) return false;
      const { errors, request } = validateTemplateForm(form, templates);
      change({ fieldErrors: errors, errorKey: undefined });
      if (!request) return false;
      change({ noticeKey: undefined, installedVersion: undefined });
      return whileCreating(async () => (await pythonThere(request)) && createFrom(request));
    },

    async confirmPython(): Promise<boolean> {
      const consent = store.get().pythonConsent;
      if (!consent || consent.installing) return false;
      change({ pythonConsent: { ...consent, installing: true } });
      const outcome = await installPython(bridge);
      change({ pythonConsent: undefined });
      if (!outcome.ok) {
        change({ errorKey: outcome.errorKey });
        return false;
      }
      const { check } = outcome;
      if (check?.state !== "ok") {
        change({ noticeKey: check?.fixKey ?? PYTHON_INSTALL_FAILED });
        return false;
      }
      change({ installedVersion: check.version });
      return whileCreating(() => createFrom(consent.request));
    },

    declinePython: () => change({ pythonConsent: undefined, noticeKey: "ui.python.declined" }),
  };
}
