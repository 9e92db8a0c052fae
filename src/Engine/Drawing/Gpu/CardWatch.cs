using Silk.NET.OpenGL;

namespace Kestrava.Engine.Drawing.Gpu;

/// <summary>Measures how long the graphics card takes for a frame. The result is read some frames later, so that nothing has to wait for it.</summary>
sealed class CardWatch(GL gl)
{
    readonly uint[] questions = new uint[4];
    int frame;

    public void Begin()
    {
        ref uint question = ref questions[frame++ % questions.Length];
        if (question == 0) question = gl.GenQuery();
        else Read(question);
        gl.BeginQuery(QueryTarget.TimeElapsed, question);
    }

    public void End() => gl.EndQuery(QueryTarget.TimeElapsed);

    void Read(uint question)
    {
        gl.GetQueryObject(question, QueryObjectParameterName.ResultAvailable, out int isThere);
        if (isThere == 0) return;
        gl.GetQueryObject(question, QueryObjectParameterName.Result, out ulong nanoseconds);
        FrameTiming.Gpu = nanoseconds / 1e6f;
    }
}
